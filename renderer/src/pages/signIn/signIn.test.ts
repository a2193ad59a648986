/*
 * Checks the sign-in helpers without rendering a screen: the choice of the first screen, the rules
 * for registration fields, the placing of the service's refusals and the wait for a new shop. The
 * account service is mocked throughout, and the set-up tests run on fake timers, so minutes of
 * polling pass at once. Those tests share one unfinished session and start from mocks that are
 * reset before each of them.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { checkDeployStatus, getSession, markDeployCompleted, type Session } from '#services/account';
import { ApiError } from '#shared/apiError';
import { initialScreen } from './initialScreen';
import { isEmail } from '#shared/rules/emailAddress';
import { fieldErrorsOf, usernameFor, validate } from './registration';
import { deployPercentage, deployStageMessage, finishSetUp } from './setUp';

// Vitest lifts this call above the imports, so `setUp` gets these mocks as well.
vi.mock('#services/account', () => ({
  checkDeployStatus: vi.fn(),
  getSession: vi.fn(),
  markDeployCompleted: vi.fn(),
}));

// Paths and hashes match in any letter case, but the value of `screen` must be exactly 'register'.
// '/unregister' fails because a slash has to stand before the word.
it.each([
  ['/Register//', 'register'],
  ['/app/register', 'register'],
  ['/?register', 'register'],
  ['/?view=tavo&register=no', 'register'],
  ['/?screen=register', 'register'],
  ['/?screen=Register', 'login'],
  ['/#/register/', 'register'],
  ['/#REGISTER', 'register'],
  ['/#//register', 'login'],
  ['/unregister', 'login'],
  ['/', 'login'],
])('opens %s on %s', (address, screen) => {
  expect(initialScreen(`http://127.0.0.1:4000${address}`)).toBe(screen);
});

it('starts with signing in when the address cannot be read', () => {
  expect(initialScreen('register')).toBe('login');
});

// Covers an address that leaves nothing: '...' has neither letter nor digit, so its user name is
// empty and `validate` refuses it.
it('makes the user name of an e-mail address', () => {
  expect(['Sh.op-1@x.pk', 'jo.hn+shop@x.pk', '...@x.pk', 'shop', ''].map(usernameFor)).toEqual([
    'Shop1',
    'johnshop',
    '',
    'shop',
    '',
  ]);
});

it('tells an e-mail address from other text', () => {
  expect([' a@b.pk ', 'a@b', 'a b@c.pk', '@b.pk', 'a@b.'].map(isEmail)).toEqual([true, false, false, false, false]);
});

describe('the registration', () => {
  // A registration without faults. Each case below changes only what it is about.
  const filled = {
    name: 'Amna',
    company: 'Corner Shop',
    email: 'amna@shop.pk',
    password: 'long enough',
    confirmPassword: 'long enough',
  };

  it.each([
    [{}, '3001234567', {}],
    [
      { name: '  ', company: ' ' },
      '300',
      {
        name: 'Owner / business name is required',
        company: 'Company name is required',
        phone: 'Please enter a valid phone number for the selected country',
      },
    ],
    [{ email: '--@shop.pk' }, '', { email: 'This email can’t be turned into a valid username — try a different one' }],
    [{ email: '--@shop' }, '', { email: 'Enter a valid email address' }],
    [{ password: 'seven77' }, '', { password: 'Minimum 8 characters', confirmPassword: 'Passwords do not match' }],
  ])('with %o and the number "%s" has to mend %o', (changes, digits, errors) => {
    expect(validate({ ...filled, ...changes }, digits, 'pk')).toEqual(errors);
  });

  // Only known boxes with a text as message count: the 7 for the phone is dropped, and a fault of
  // the user name moves to the e-mail box. Undefined tells the caller to show the refusal as a
  // whole.
  it.each([
    [{ errors: { email: 'Taken.', phone: 7 } }, { email: 'Taken.' }],
    [{ errors: { username: 'Taken.' } }, { email: 'Taken.' }],
    // A message without a box must not vanish with the rest of the refusal.
    [{ errors: { tenant: 'Full.' } }, undefined],
    [{ errors: {} }, undefined],
    ['<html>', undefined],
  ])('places the refusal %o as %o', (payload, errors) => {
    expect(fieldErrorsOf(new ApiError('No.', 422, payload))).toEqual(errors);
  });
});

describe('the first set-up', () => {
  // `deployCompleted` must be exactly false here, since `finishSetUp` takes any other value for
  // ready.
  const session: Session = { user: {}, token: 't', clientId: 1, saleId: 7, deployCompleted: false };
  beforeEach(() => {
    vi.useFakeTimers();
    // Has to come before the two lines below, or it would undo what they set up. It also brings
    // the call counts back to zero.
    vi.resetAllMocks();
    vi.spyOn(console, 'warn').mockReturnValue();
    vi.mocked(getSession).mockReturnValue(session);
  });
  afterEach(() => void vi.useRealTimers());

  it('is over at the first check that says so, and survives failed ones', async () => {
    vi.mocked(checkDeployStatus)
      .mockResolvedValueOnce({ step: 1, completed: false })
      .mockRejectedValueOnce(new Error('No network'))
      .mockResolvedValueOnce({ step: 4, completed: true });
    const steps: number[] = [];
    const ended = finishSetUp(session, (step) => steps.push(step));
    // The checks fall at 0, 1500 and 3000 ms. The second one fails and reports no step, which
    // leaves 1 and 4.
    await vi.advanceTimersByTimeAsync(3000);
    expect([await ended, steps, vi.mocked(markDeployCompleted).mock.calls.length]).toEqual([true, [1, 4], 1]);
  });

  it('gives up after 120 checks', async () => {
    vi.mocked(checkDeployStatus).mockResolvedValue({ step: 2, completed: false });
    const ended = finishSetUp(session);
    // 120 checks with 1500 ms after each make 180,000 ms. The last pause counts too, so a shorter
    // advance would leave the promise pending.
    await vi.advanceTimersByTimeAsync(180_000);
    expect([
      await ended,
      vi.mocked(checkDeployStatus).mock.calls.length,
      vi.mocked(markDeployCompleted).mock.calls.length,
    ]).toEqual([false, 120, 0]);
  });

  it('says nothing about the shop of somebody who came in meanwhile', async () => {
    vi.mocked(checkDeployStatus).mockResolvedValue({ step: 4, completed: true });
    // The session now belongs to shop 8 while the wait was for shop 7. The wait still succeeds,
    // but the other session must not be marked.
    vi.mocked(getSession).mockReturnValue({ ...session, saleId: 8 });
    expect([await finishSetUp(session), vi.mocked(markDeployCompleted).mock.calls.length]).toEqual([true, 0]);
  });

  // Both cases end before the first check: a ready shop answers true, a missing `saleId` false.
  it('asks for nothing when the shop is ready, or has no order to ask for', async () => {
    expect([
      await finishSetUp({ ...session, deployCompleted: true }),
      await finishSetUp({ ...session, saleId: null }),
    ]).toEqual([true, false]);
    expect(checkDeployStatus).not.toHaveBeenCalled();
  });

  it('shows any reported step as the nearest one there is', () => {
    // Steps are limited to 0 to 4 before the division: -1 becomes 0 and is lifted to the minimum
    // of 6, 1 of 4 gives 25, and 7 becomes 4 and gives 100.
    expect([-1, 0, 1, 4, 7].map(deployPercentage)).toEqual([6, 6, 25, 100, 100]);
    expect(deployStageMessage(7)).toBe('Almost there — putting the finishing touches on your shop…');
  });
});
