import { isPlainObject } from './merge';

/** The passwords and keys in the settings, by name. An empty text means that there is none. */
export type Secrets = Record<string, string>;

const TAX_SECRETS: Record<string, readonly string[]> = {
  fbr: ['sandboxApiKey', 'productionApiKey'],
  pra: ['productionApiKey'],
  srb: ['posUser', 'posPass'],
};

const STAFF_PASSWORD = /^sync\.users\..+\.password$/;

/** Whether an entry of the protected storage belongs to the settings. */
export function isSettingsSecret(name: string): boolean {
  const [group, authority = '', field = '', ...more] = name.split('.');
  const isTaxSecret = group === 'taxIntegration' && more.length === 0 && (TAX_SECRETS[authority] ?? []).includes(field);
  return isTaxSecret || STAFF_PASSWORD.test(name);
}

/** Separates settings, or a patch, into plain text and secrets. Of a removed user the secret is an empty text. */
export function takeSecrets<T extends object>(document: T, known: Secrets = {}): { open: T; secrets: Secrets } {
  const secrets: Secrets = {};
  if ('sync' in document && isPlainObject(document.sync) && 'users' in document.sync) {
    for (const name of Object.keys(known)) if (STAFF_PASSWORD.test(name)) secrets[name] = '';
  }
  const open = mapSecrets(document, (name, value) => {
    secrets[name] = typeof value === 'string' ? value : '';
    return value === undefined ? undefined : '';
  });
  return { open, secrets };
}

/** Puts the secrets back into their fields of the document. */
export function putSecrets<T extends object>(document: T, secrets: Secrets): T {
  return mapSecrets(document, (name, value) => secrets[name] || value);
}

type Replace = (name: string, value: unknown) => unknown;

function mapSecrets<T extends object>(document: T, replace: Replace): T {
  const { taxIntegration, sync }: { taxIntegration?: unknown; sync?: unknown } = document;
  return {
    ...document,
    ...(isPlainObject(taxIntegration) && { taxIntegration: mapTaxSecrets(taxIntegration, replace) }),
    ...(isPlainObject(sync) &&
      Array.isArray(sync.users) && { sync: { ...sync, users: mapPasswords(sync.users, replace) } }),
  };
}

function mapTaxSecrets(taxIntegration: Record<string, unknown>, replace: Replace): Record<string, unknown> {
  const authorities = Object.entries(taxIntegration).map(([authority, config]): [string, unknown] => {
    if (!isPlainObject(config)) return [authority, config];
    const fields = TAX_SECRETS[authority] ?? [];
    return [
      authority,
      fields.reduce((kept, field) => mapField(kept, field, `taxIntegration.${authority}.${field}`, replace), config),
    ];
  });
  return Object.fromEntries(authorities);
}

function mapPasswords(users: unknown[], replace: Replace): unknown[] {
  return users.map((user) =>
    isPlainObject(user) ? mapField(user, 'password', `sync.users.${String(user.id)}.password`, replace) : user,
  );
}

function mapField(
  record: Record<string, unknown>,
  field: string,
  name: string,
  replace: Replace,
): Record<string, unknown> {
  const value = replace(name, record[field]);
  return value === undefined ? record : { ...record, [field]: value };
}
