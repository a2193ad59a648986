/*
 * Registers a shop with a real cloud service on a computer from startComputer, then checks what
 * updateBusinessBiller leaves in the account, the session and the settings. Each test starts in
 * newShop, so the session belongs to a new owner and has no biller yet. Signing in again is how
 * the tests see what the account has taken in.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openPage, startComputer, type Computer } from './testPage';

// Only this one export exists in the mock, so code that uses another function of the sync module
// fails here.
vi.mock('../sync', () => ({ triggerSyncIfEligible: () => undefined }));

const AMNA = {
  name: 'Amna',
  company: 'Corner Shop',
  phone: '+92300',
  email: 'a@shop.pk',
  username: 'amna',
  password: 'long enough',
};
/**
 * Differs from AMNA in name, phone and e-mail, so a value found later shows where it came from.
 */
const PROFILE = { name: 'Amna Traders', phone: '042 111', email: 'till@traders.pk', address: 'Lahore' };

let computer: Computer;
beforeEach(async () => void (computer = await startComputer()));
afterEach(() => computer.close());

async function newShop() {
  const page = await openPage(computer);
  const account = await page.calls.signup(AMNA);
  await page.calls.validateOtp({ otpCode: computer.code(), account });
  // Imported only after openPage has reset the modules. An earlier import would work on another
  // copy of the session.
  return { ...page, ...(await import('./biller')) };
}

it('tells the account of a shop that has just registered, and keeps that in the session', async () => {
  const { session, calls, settings, updateBusinessBiller } = await newShop();
  expect(await updateBusinessBiller(PROFILE)).toBe(true);
  expect(session.getSession()?.biller).toMatchObject(PROFILE);

  await session.logout();
  expect(await updateBusinessBiller({ ...PROFILE, name: 'Nobody' })).toBe(false);
  await calls.login({ name: 'amna', password: AMNA.password });
  expect(settings.getSettings().vals).toMatchObject({ companyName: 'Amna Traders', companyAddress: 'Lahore' });
});

it('takes a refusal for a failure, and leaves the session as it was', async () => {
  const { session, updateBusinessBiller } = await newShop();
  // The status is 200, so only `success: false` in the body marks the refusal. The schema throws
  // before noteSent and writeSession are reached.
  computer.cloud.trouble('/api/billers/1', { kind: 'refuse', status: 200, body: '{"success":false,"message":"No."}' });
  await expect(updateBusinessBiller(PROFILE)).rejects.toThrow('No.');
  expect(session.getSession()?.biller).toBeUndefined();
});

it('keeps over a sign-in what the account never heard, and follows the account again once it has', async () => {
  const { calls, settings, businessDetails, updateBusinessBiller } = await newShop();
  const type = (vals: object) => settings.setSettings({ vals: businessDetails.withUnsentNoted(vals) });
  const afterSignIn = async () => {
    await calls.login({ name: 'amna', password: AMNA.password });
    const { companyName, companyPhone, companyAddress } = settings.getSettings().vals;
    return [companyName, companyPhone, companyAddress];
  };
  const changeElsewhere = () =>
    computer.cloud.store.exec("UPDATE billers SET name = 'Other', phone = '061', address = 'Multan'");

  type({ companyName: PROFILE.name, companyPhone: PROFILE.phone, companyAddress: '' });
  expect(await afterSignIn()).toEqual([PROFILE.name, PROFILE.phone, '']);

  // Sent with phone 042 111, then changed to 042 222 before the answer. noteSent therefore drops
  // the name from the unsent list but keeps the phone, which then withstands the next sign-in.
  const update = updateBusinessBiller(PROFILE);
  type({ companyPhone: '042 222' });
  await update;
  changeElsewhere();
  expect(await afterSignIn()).toEqual(['Other', '042 222', 'Multan']);
});

it("doesn't put the owner's own phone and e-mail on receipts again that were taken off them", async () => {
  const { calls, settings, businessDetails, updateBusinessBiller } = await newShop();
  businessDetails.applyRegistration(AMNA);
  const cleared = { companyPhone: '', companyEmail: '' };
  settings.setSettings({ vals: businessDetails.withUnsentNoted(cleared) });
  // The empty values now equal those in the settings, so they leave the unsent list and no longer
  // shield themselves at the sign-in.
  await updateBusinessBiller({ ...PROFILE, phone: '', email: '' });
  await calls.login({ name: 'amna', password: AMNA.password });
  expect(settings.getSettings().vals).toMatchObject({ ...cleared, companyName: PROFILE.name });
});

it("doesn't bring back a session that ended meanwhile", async () => {
  const { session, updateBusinessBiller } = await newShop();
  // Not awaited: the session is read before the logout, and compared again after the answer.
  const update = updateBusinessBiller(PROFILE);
  await session.logout();
  await update;
  expect(session.getSession()).toBeNull();
});
