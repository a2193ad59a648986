import { isAlike } from '#basics/isAlike';
import { Listeners } from '#basics/listeners';
import { DEFAULTS } from '#shared/settings/defaults';
import { keptOf, mergeIn } from '#shared/settings/merge';
import type { KeptGroup, ScreenSettings } from '#shared/settings/settings';
import type { ScreenPatch, SettingsPersistence } from './settingsPersistence';

interface Change {
  apply(document: ScreenSettings): ScreenSettings;
  answered: boolean;
}

/**
 * The settings document of one page. A change shows at once and stays applied on top of whatever documents arrive until
 * it is stored, so that a switch never flips back for a moment. `onUnsaved` is called when a change by `setSettings`,
 * for whose end nobody waits, could not be stored.
 */
export function createSettingsStore(openPersistence: () => SettingsPersistence, onUnsaved?: (error: unknown) => void) {
  const listeners = new Listeners();
  let confirmed = defaults();
  let current = confirmed;
  let unanswered: Change[] = [];
  let ready = false;
  let loading: Promise<void> | undefined;
  let opened: SettingsPersistence | undefined;

  const persistence = (): SettingsPersistence => (opened ??= openPersistence());
  const adopt = (document: ScreenSettings): void => {
    confirmed = document;
    const next = unanswered.reduce((changed, change) => change.apply(changed), confirmed);
    current = keepingUnchanged(current, next);
    listeners.tell();
  };

  // Confirms the changes in the order in which they were made, so that an earlier one never overwrites a later one.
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
    listeners.tell();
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
      listeners.tell();
    }
    confirmAnswered();
  };

  /** Loads the stored document on the first call. Subscribing does it too. */
  const ensureInit = (): Promise<void> => (loading ??= load());

  /** As `setSettings`, for a form that says "saved": it resolves once the change is stored, and rejects if not. */
  const saveSettings = async (patch: ScreenPatch): Promise<void> => {
    await change(
      (document) => mergeIn(document, patch),
      async () => persistence().setSettings(patch),
    );
  };

  return {
    /** The current document. It is read-only: a change makes a new one. */
    getSettings: () => current,
    /** Changes the document at once and stores the change in the background. Groups are merged one level deep. */
    setSettings: (patch: ScreenPatch) => void saveSettings(patch).catch((error: unknown) => onUnsaved?.(error)),
    saveSettings,
    /** Resets all groups but the `kept` ones to their defaults. Resolves when the stored document is reset too. */
    async resetSettings(kept: readonly KeptGroup[] = []): Promise<void> {
      const fresh = defaults();
      await change(
        (document) => ({ ...fresh, ...keptOf(document, kept) }),
        async () => persistence().resetSettings(kept),
      );
    },
    /** True once the first load has ended, even if it failed. */
    isReady: () => ready,
    ensureInit,
    subscribe(listener: () => void): () => void {
      void ensureInit();
      return listeners.add(listener);
    },
  };
}

/** Groups that are equal keep their identity, so that their views aren't drawn again at each new document. */
function keepingUnchanged(before: ScreenSettings, next: ScreenSettings): ScreenSettings {
  const groups = new Map<string, unknown>(Object.entries(before));
  const same = Object.entries(next)
    .filter(([name, group]) => isAlike(group, groups.get(name)))
    .map(([name]): [string, unknown] => [name, groups.get(name)]);
  const isAllSame = same.length === groups.size && same.length === Object.keys(next).length;
  return isAllSame ? before : { ...next, ...Object.fromEntries(same) };
}

const defaults = (): ScreenSettings => structuredClone(DEFAULTS);
