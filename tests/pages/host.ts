import type { HostApi } from '#bridge/channels';

type Area = Record<string, (...args: never[]) => unknown>;

/** Gives the page a simulated host. Calls that aren't in `answers` do nothing and answer undefined. */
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
  // An area may be awaited, so it must have no `then`, or it would be taken for a promise.
  new Proxy(area, { get: (_area, verb: string) => (verb === 'then' ? undefined : (area[verb] ?? silent(verb))) });

const silent = (verb: string) => (verb.startsWith('on') ? () => () => undefined : async () => undefined);
