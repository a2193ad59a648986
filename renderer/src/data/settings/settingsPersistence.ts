import { parseJson } from '#basics/parseJson';
import type { HostApi } from '#bridge/channels';
import { untilAnswered } from '#bridge/client';
import { onHostRestarted } from '#device/connection';
import { inStorage } from '#device/inStorage';
import { isPlainObject, keptOf, mergeIn, type SettingsPatch } from '#shared/settings/merge';
import { isSettingsSecret, putSecrets, takeSecrets, type Secrets } from '#shared/settings/secrets';
import type { KeptGroup, ScreenSettings } from '#shared/settings/settings';
import { openVault } from './vault';
import type { SecretVault } from './secretVault';

export type ScreenPatch = SettingsPatch<ScreenSettings>;

/** Loads and stores the settings document with its secrets. Any group or key may be missing from what is stored. */
export interface SettingsPersistence {
  getSettings(): Promise<ScreenPatch | null>;
  /** Resolves with the whole document after the merge. */
  setSettings(patch: ScreenPatch): Promise<ScreenPatch>;
  resetSettings(kept?: readonly KeptGroup[]): Promise<ScreenPatch | null>;
  /** Calls back with the whole document whenever this or another window has changed it. */
  onSettingsChanged(callback: (document: ScreenPatch) => void): () => void;
}

/** Loads and stores the document without its secrets. */
interface DocumentStore {
  get(): Promise<ScreenPatch | null>;
  set(patch: ScreenPatch): Promise<ScreenPatch>;
  reset(kept?: readonly KeptGroup[]): Promise<ScreenPatch | null>;
  onChanged(callback: (document: ScreenPatch) => void): () => void;
}

export const LOCAL_KEY = 'tavo.settings.v1';

/** The persistence of the build that this page belongs to. */
export function openPersistence(): SettingsPersistence {
  const { api } = globalThis;
  return withSecrets(api ? hostDocument(api.settings) : localDocument(), openVault());
}

function hostDocument(settings: HostApi['settings']): DocumentStore {
  const onTheWay: ScreenPatch[] = [];
  // A change that is sent again reaches the host after later ones. It then includes these, so that it doesn't undo
  // them.
  const withLater = (patch: ScreenPatch): ScreenPatch =>
    onTheWay.slice(onTheWay.indexOf(patch)).reduce((joined, later) => mergeIn<ScreenPatch>(joined, later));
  return {
    ...settings,
    async set(patch) {
      onTheWay.push(patch);
      try {
        return await untilAnswered(() => settings.set(withLater(patch)));
      } finally {
        onTheWay.splice(onTheWay.indexOf(patch), 1);
      }
    },
    onChanged: (callback) => {
      const ends = [
        settings.onChanged(callback),
        onHostRestarted(() => void settings.get().then(callback, () => undefined)),
      ];
      return () => ends.forEach((end) => end());
    },
  };
}

/** Stores the secrets in the vault and the rest in the document. Readers get both as one document. */
export function withSecrets(documents: DocumentStore, vault: SecretVault): SettingsPersistence {
  let secrets: Secrets = {};
  let loading: Promise<void> | undefined;
  const onTheWay = new Map<string, string>();
  const refused = new Set<string>();

  const readVault = async (): Promise<void> => {
    const loaded = await vault.load().catch((): Secrets => ({}));
    const own = Object.entries(loaded).filter(([name]) => isSettingsSecret(name));
    secrets = { ...Object.fromEntries(own), ...secrets };
  };
  const loadSecrets = (): Promise<void> => (loading ??= readVault());

  // A secret that could not be read shows as an empty field. Saving that field again must not delete the secret.
  const keep = async (changes: Secrets): Promise<void> => {
    const changed = Object.entries(changes).filter(
      ([name, value]) => (secrets[name] ?? '') !== value || refused.has(name),
    );
    secrets = { ...secrets, ...Object.fromEntries(changed) };
    await Promise.all(
      changed.map(async ([name, value]) => {
        onTheWay.set(name, value);
        try {
          await vault.set(name, value || null);
          refused.delete(name);
        } catch (error) {
          // The page keeps the new value in memory, and the next save tries to store it again.
          refused.add(name);
          throw error;
        } finally {
          if (onTheWay.get(name) === value) onTheWay.delete(name);
        }
      }),
    );
  };

  // Older versions stored secrets in the document. They are removed from it only after the vault has stored them.
  const takeOver = async (document: ScreenPatch): Promise<void> => {
    const { open, secrets: found } = takeSecrets(document);
    const plain = Object.entries(found).filter(([, value]) => value !== '');
    if (plain.length === 0) return;
    await keep(Object.fromEntries(plain));
    const { taxIntegration, sync } = open;
    await documents.set({
      ...(taxIntegration && { taxIntegration }),
      ...(sync?.users && { sync: { users: sync.users } }),
    });
  };

  return {
    async getSettings() {
      const [document] = await Promise.all([documents.get(), loadSecrets()]);
      if (!document) return null;
      void takeOver(document).catch(() => undefined);
      return putSecrets(document, secrets);
    },

    async setSettings(patch) {
      const { open, secrets: changes } = takeSecrets(patch, secrets);
      const [, document] = await Promise.all([keep(changes), documents.set(open)]);
      return putSecrets(document, secrets);
    },

    async resetSettings(kept) {
      const forget = async (): Promise<void> => {
        await loadSecrets();
        await keep(Object.fromEntries(Object.keys(secrets).map((name) => [name, ''])));
      };
      const [document] = await Promise.all([documents.reset(kept), forget()]);
      return document;
    },

    onSettingsChanged(callback) {
      const tell = (document: ScreenPatch | null): void => {
        if (document) callback(putSecrets(document, secrets));
      };
      const endDocuments = documents.onChanged(tell);
      const endSecrets = vault.onChanged(({ name, value }) => {
        if (!isSettingsSecret(name) || onTheWay.has(name)) return;
        secrets = { ...secrets, [name]: value ?? '' };
        void documents.get().then(tell, () => undefined);
      });
      return () => {
        endDocuments();
        endSecrets();
      };
    },
  };
}

/** The phone's and browser's document, in local storage. It holds only changes, so new defaults apply to the rest. */
function localDocument(): DocumentStore {
  const read = (): ScreenPatch | null => {
    const stored = parseJson(inStorage((storage) => storage.getItem(LOCAL_KEY)));
    return isPlainObject(stored) ? stored : null;
  };
  // If the storage is full or switched off, the change lasts only as long as this page.
  const attempt = (change: () => void): void => {
    try {
      change();
    } catch (cause) {
      throw new Error("This device's storage is full or switched off. Free some space and try again.", { cause });
    }
  };
  return {
    get: async () => read(),
    set: async (patch) => {
      const merged = mergeIn<ScreenPatch>(read() ?? {}, patch);
      attempt(() => localStorage.setItem(LOCAL_KEY, JSON.stringify(merged)));
      return merged;
    },
    reset: async (kept = []) => {
      const spared = keptOf(read() ?? {}, kept);
      const isEmpty = Object.keys(spared).length === 0;
      attempt(() =>
        isEmpty ? localStorage.removeItem(LOCAL_KEY) : localStorage.setItem(LOCAL_KEY, JSON.stringify(spared)),
      );
      return isEmpty ? null : spared;
    },
    onChanged: () => () => undefined,
  };
}
