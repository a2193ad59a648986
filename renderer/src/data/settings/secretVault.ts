import type { Secrets } from '#shared/settings/secrets';

/** Protected storage for passwords and keys, which must not be stored in the settings document. */
export interface SecretVault {
  load(): Promise<Secrets>;
  set(name: string, value: string | null): Promise<void>;
  onChanged(callback: (change: { name: string; value: string | null }) => void): () => void;
}
