import { DEFAULTS } from '#shared/settings/defaults';
import { mergeIn } from '#shared/settings/merge';
import type { ScreenSettings } from '#shared/settings/settings';
import type { ScreenPatch, SettingsPersistence } from './settingsPersistence';

export interface SettingsStore {
  /** The document as it is now. It is never changed in place; treat it as read-only. */
  getSettings(): ScreenSettings;
  /** Changes the document at once and the stored copy behind it. Records merge one level deep. */
  setSettings(patch: ScreenPatch): void;
  /** Brings the defaults back; completes when the stored copy has them too. */
  resetSettings(): Promise<void>;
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
 * arrives from there meanwhile, so nothing that the user switched flips back.
 */
export function createSettingsStore(openPersistence: () => SettingsPersistence): SettingsStore {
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
    current = unanswered.reduce((changed, change) => change.apply(changed), confirmed);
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

  return {
    getSettings: () => current,
    setSettings(patch) {
      change(
        (document) => mergeIn(document, patch),
        async () => persistence().setSettings(patch),
      ).catch(() => undefined);
    },
    async resetSettings() {
      const fresh = defaults();
      await change(
        () => fresh,
        async () => persistence().resetSettings(),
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

const defaults = (): ScreenSettings => structuredClone(DEFAULTS);
