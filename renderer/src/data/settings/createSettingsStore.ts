import { DEFAULTS } from '#shared/settings/defaults';
import { keptOf, mergeIn } from '#shared/settings/merge';
import type { KeptGroup, ScreenSettings } from '#shared/settings/settings';
import type { ScreenPatch, SettingsPersistence } from './settingsPersistence';

export interface SettingsStore {
  /** The document as it is now. It is never changed in place; treat it as read-only. */
  getSettings(): ScreenSettings;
  /** Changes the document at once and the stored copy behind it. Records merge one level deep. */
  setSettings(patch: ScreenPatch): void;
  /** The same for a form that says "saved": completes when the change is stored, and fails with the reason. */
  saveSettings(patch: ScreenPatch): Promise<void>;
  /** Brings the defaults back, but for the `kept` groups; completes when the stored copy has them too. */
  resetSettings(kept?: readonly KeptGroup[]): Promise<void>;
  /** Whether the stored document was read, or could not be. */
  isReady(): boolean;
  /** Starts the first load, once; the first view that reads the settings does it too. */
  ensureInit(): Promise<void>;
  subscribe(listener: () => void): () => void;
}

interface Change {
  apply(document: ScreenSettings): ScreenSettings;
  answered: boolean;
}

/**
 * The settings document of one page. Changes that the stored copy hasn't confirmed yet lie over whatever
 * arrives from there meanwhile, so nothing that the user switched flips back. `onUnsaved` hears of a change that
 * nobody waits for and that could not be stored.
 */
export function createSettingsStore(
  openPersistence: () => SettingsPersistence,
  onUnsaved?: (error: unknown) => void,
): SettingsStore {
  const listeners = new Set<() => void>();
  let confirmed = defaults();
  let current = confirmed;
  let unanswered: Change[] = [];
  let ready = false;
  let loading: Promise<void> | undefined;
  let opened: SettingsPersistence | undefined;

  const persistence = (): SettingsPersistence => (opened ??= openPersistence());
  const tell = (): void => {
    for (const listener of [...listeners]) listener();
  };

  const adopt = (document: ScreenSettings): void => {
    confirmed = document;
    const next = unanswered.reduce((changed, change) => change.apply(changed), confirmed);
    current = keepingUnchanged(current, next);
    tell();
  };

  // In the order of the changes: a later answer must not let an earlier change cover its own.
  const confirmAnswered = (): void => {
    while (ready && unanswered[0]?.answered) {
      confirmed = unanswered[0].apply(confirmed);
      unanswered = unanswered.slice(1);
    }
  };

  const change = <T>(apply: Change['apply'], store: () => Promise<T>): Promise<T> => {
    const entry: Change = { apply, answered: false };
    unanswered = [...unanswered, entry];
    current = apply(current);
    tell();
    return store().finally(() => {
      entry.answered = true;
      confirmAnswered();
    });
  };

  const load = async (): Promise<void> => {
    try {
      persistence().onSettingsChanged((document) => adopt(mergeIn(defaults(), document)));
      const stored = await persistence().getSettings();
      ready = true;
      adopt(mergeIn(defaults(), stored));
    } catch {
      ready = true;
      tell();
    }
    confirmAnswered();
  };

  const ensureInit = (): Promise<void> => (loading ??= load());

  const saveSettings = async (patch: ScreenPatch): Promise<void> => {
    await change(
      (document) => mergeIn(document, patch),
      async () => persistence().setSettings(patch),
    );
  };

  return {
    getSettings: () => current,
    setSettings: (patch) => void saveSettings(patch).catch((error: unknown) => onUnsaved?.(error)),
    saveSettings,
    async resetSettings(kept = []) {
      const fresh = defaults();
      await change(
        (document) => ({ ...fresh, ...keptOf(document, kept) }),
        async () => persistence().resetSettings(kept),
      );
    },
    isReady: () => ready,
    ensureInit,
    subscribe(listener) {
      void ensureInit();
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

/** Every document from the host is a new one. What is as it was keeps its identity, so an echo redraws nothing. */
function keepingUnchanged(before: ScreenSettings, next: ScreenSettings): ScreenSettings {
  const groups = new Map<string, unknown>(Object.entries(before));
  const same = Object.entries(next)
    .filter(([name, group]) => JSON.stringify(group) === JSON.stringify(groups.get(name)))
    .map(([name]): [string, unknown] => [name, groups.get(name)]);
  const isAllSame = same.length === groups.size && same.length === Object.keys(next).length;
  return isAllSame ? before : { ...next, ...Object.fromEntries(same) };
}

const defaults = (): ScreenSettings => structuredClone(DEFAULTS);
