import { isStaff } from '../permissions/signedIn';
import type { BusinessDetailKey } from './settings';

type Texts = Readonly<Record<string, unknown>>;

/** An account as the service describes it when somebody signs in. */
interface Account {
  biller?: Texts | null | undefined;
  user: Texts;
}

/** The business details that a sign-in brings, without phone and e-mail of staff, or of an owner who emptied them. */
export function detailsOfAccount({ biller, user }: Account): { [Key in BusinessDetailKey]: string | undefined } {
  const owner: Texts = isStaff(user) ? {} : user;
  return {
    companyName: firstText(biller?.name, user.company),
    companyAddress: firstText(biller?.address),
    companyPhone: firstText(biller?.phone ?? owner.phone),
    companyEmail: firstText(biller?.email ?? owner.email),
  };
}

/** The first text that isn't blank, trimmed. */
export function firstText(...values: unknown[]): string | undefined {
  return values.map((value) => (typeof value === 'string' ? value.trim() : '')).find((value) => value !== '');
}
