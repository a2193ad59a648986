import type { HostApi } from '#bridge/channels';

type Area = Record<string, (...args: never[]) => unknown>;

/**
 * Puts a host behind the page that only plays its part: what isn't in `answers` answers nothing and reports nothing.
 */
export function playHost(answers: Partial<Record<keyof HostApi, Area>>): void {
  const areas: Partial<Record<string, Area>> = {
    ...answers,
    secrets: { load: async () => ({}), ...answers.secrets },
    settings: {
      get: async () => ({}),
      set: async (patch: object) => patch,
      reset: async () => ({}),
      ...answers.settings,
    },
  };
  globalThis.api = new Proxy({}, { get: (_api, name: string) => withSilence(areas[name] ?? {}) }) as HostApi;
}

const withSilence = (area: Area): Area =>
  // An area may be awaited, and must not pass for a promise then.
  new Proxy(area, { get: (_area, verb: string) => (verb === 'then' ? undefined : (area[verb] ?? silent(verb))) });

const silent = (verb: string) => (verb.startsWith('on') ? () => () => undefined : async () => undefined);
