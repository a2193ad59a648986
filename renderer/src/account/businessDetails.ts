import { getSettings, setSettings } from '../settings/settingsStore';
import type { SettingsVals } from '../../../src/shared/settings/settings';
import { readPendingBusinessProfile, type Session } from './session';

type Details = Partial<Pick<SettingsVals, 'companyName' | 'companyAddress' | 'companyPhone' | 'companyEmail'>>;

const DEFAULT_NAME = 'My Business';

/** Writes what the account says about the business over the settings. What it doesn't say stays. */
export function applyLoginBusinessDetails({ biller, user }: Session): void {
  write({
    companyName: first(biller?.name, user.company),
    companyAddress: first(biller?.address),
    companyPhone: first(biller?.phone, user.phone),
    companyEmail: first(biller?.email, user.email),
  });
}

/** The same, and then fills what is still empty from what was typed at registration. */
export function applyBusinessDetails(session?: Session | null): void {
  if (session) applyLoginBusinessDetails(session);
  const pending = readPendingBusinessProfile();
  const { companyName, companyPhone, companyEmail } = getSettings().vals;
  const isEmpty = (value: string | undefined): boolean => !value?.trim();
  write({
    companyName: isEmpty(companyName) || companyName === DEFAULT_NAME ? first(pending.company, session?.user.company) : undefined,
    companyPhone: isEmpty(companyPhone) ? first(pending.phone) : undefined,
    companyEmail: isEmpty(companyEmail) ? first(pending.email) : undefined,
  });
}

function write(details: { [Key in keyof Details]: string | undefined }): void {
  const found = Object.entries(details).filter(([, value]) => value !== undefined);
  if (found.length > 0) setSettings({ vals: Object.fromEntries(found) });
}

/** The first text that isn't blank, trimmed. */
function first(...values: unknown[]): string | undefined {
  return values.map((value) => (typeof value === 'string' ? value.trim() : '')).find((value) => value !== '');
}
