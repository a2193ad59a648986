import { getSettings, setSettings } from '#data/settings/settingsStore';
import { isStaff } from '#shared/permissions/signedIn';
import { detailsOfAccount, firstText as first } from '#shared/settings/accountDetails';
import { BUSINESS_DETAILS, type BusinessDetailKey, type SettingsVals } from '#shared/settings/settings';
import { isOthersDevice } from '../cloud/dataOwner';
import {
  getSession,
  readPendingBusinessProfile,
  savePendingBusinessProfile,
  type PendingBusinessProfile,
  type Session,
} from '../cloud/session';

type Details = Partial<Record<BusinessDetailKey, string>>;

/** The business and its owner, as entered at registration. */
export interface Registrant {
  company: string;
  phone: string;
  email: string;
  username: string;
}

const DEFAULT_NAME = 'My Business';

/** A change of the settings that also lists which business details in it have yet to be sent to the account. */
export function withUnsentNoted(change: Partial<SettingsVals>): Partial<SettingsVals> {
  const { vals } = getSettings();
  const changed = BUSINESS_DETAILS.filter((key) => key in change && change[key] !== (vals[key] ?? ''));
  return changed.length === 0
    ? change
    : { ...change, unsentDetails: [...new Set([...(vals.unsentDetails ?? []), ...changed])] };
}

/** Removes details from that list when the account has them. One that was changed again meanwhile stays. */
export function noteSent(sent: Details): void {
  const { vals } = getSettings();
  if (vals.unsentDetails?.length)
    setSettings({ vals: { unsentDetails: vals.unsentDetails.filter((key) => vals[key] !== sent[key]) } });
}

/** Writes the account's business details into the settings. Those that it lacks, or was never sent, stay. */
export function applyLoginBusinessDetails({ biller, user }: Session): void {
  write(detailsOfAccount({ biller: { ...biller }, user: { ...user } }));
}

/** The same. Until the account describes its shop, what is still empty is filled from what was typed at registration. */
export function applyBusinessDetails(session?: Session | null): void {
  if (session) applyLoginBusinessDetails(session);
  // Whoever registered the shop is its owner.
  if (session && (session.biller || isStaff(session.user))) return;
  const pending = pendingProfileOf(session);
  const { companyName, companyPhone, companyEmail } = getSettings().vals;
  const isEmpty = (value: string | undefined): boolean => !value?.trim();
  write({
    companyName:
      isEmpty(companyName) || companyName === DEFAULT_NAME ? first(pending.company, session?.user.company) : undefined,
    companyPhone: isEmpty(companyPhone) ? first(pending.phone) : undefined,
    companyEmail: isEmpty(companyEmail) ? first(pending.email) : undefined,
  });
}

/** Takes in what was typed at an accepted registration. Until somebody is signed in, no settings change. */
export function applyRegistration({ company, phone, email }: Registrant): void {
  savePendingBusinessProfile({ company, phone, email });
  const session = getSession();
  if (session && !isOthersDevice(session)) applyBusinessDetails(session);
}

/** Details from an abandoned registration must not be applied to the next user's business. */
function pendingProfileOf(session: Session | null | undefined): PendingBusinessProfile {
  const pending = readPendingBusinessProfile();
  const typedEmail = pending.email?.trim().toLowerCase();
  const ownEmail = session?.user.email?.trim().toLowerCase();
  return ownEmail && typedEmail !== ownEmail ? {} : pending;
}

function write(details: { [Key in keyof Details]: string | undefined }): void {
  const unsent = new Set<string>(getSettings().vals.unsentDetails);
  const found = Object.entries(details).filter(([key, value]) => value !== undefined && !unsent.has(key));
  if (found.length > 0) setSettings({ vals: Object.fromEntries(found) });
}
