import type { Secrets } from '#shared/settings/secrets';

/** Protected storage for what nobody may read in the document. */
export interface SecretVault {
  load(): Promise<Secrets>;
  set(name: string, value: string | null): Promise<void>;
  onChanged(callback: (change: { name: string; value: string | null }) => void): () => void;
}
