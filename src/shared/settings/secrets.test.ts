/*
 * Takes one filled settings document apart with `takeSecrets` and puts it together again with
 * `putSecrets`, then tries patches that remove secrets or don't touch them. The names that come
 * out must also pass `isSettingsSecret`.
 */
import { describe, expect, it } from 'vitest';
import { DEFAULTS } from './defaults';
import { mergeIn } from './merge';
import { isSettingsSecret, putSecrets, takeSecrets } from './secrets';

const owner = { id: 'u1', name: 'Owner', phone: '', role: 'admin', isOwner: true };
const cashier = {
  id: 'u_7',
  name: 'Ali',
  phone: '',
  role: 'cashier',
  isOwner: false,
  username: 'ali',
  password: 'pw-ali',
};
const filled = mergeIn(DEFAULTS, {
  taxIntegration: {
    fbr: { ...DEFAULTS.taxIntegration.fbr, sandboxApiKey: 'key-sandbox', productionApiKey: 'key-live' },
    pra: { productionApiKey: 'key-pra', ntn: '12' },
    srb: { ...DEFAULTS.taxIntegration.srb, posUser: 'till', posPass: 'pass-srb' },
  },
  sync: { users: [owner, cashier] },
});

describe('the secrets of the settings', () => {
  it('leave the document and come back whole', () => {
    const { open, secrets } = takeSecrets(filled);
    expect(JSON.stringify(open)).not.toMatch(/key-|pw-|pass-/);
    // Two keys of fbr, one of pra, two fields of srb and the cashier's password. The owner has no
    // password, so that entry is empty and isn't counted.
    expect(Object.keys(secrets).filter((name) => secrets[name])).toHaveLength(6);
    expect(Object.keys(secrets).filter((name) => !isSettingsSecret(name))).toEqual([]);
    expect(putSecrets(open, secrets)).toEqual(filled);
  });

  it('are forgotten with the user or the field that held them', () => {
    const { secrets: known } = takeSecrets(filled);
    // A patch with a user list first empties every known staff password, and only listed users can
    // fill theirs again.
    expect(takeSecrets({ sync: { users: [owner] } }, known).secrets).toMatchObject({ 'sync.users.u_7.password': '' });
    expect(takeSecrets({ taxIntegration: { pra: { ntn: '13' } } }, known).secrets).toEqual({
      'taxIntegration.pra.productionApiKey': '',
    });
  });

  it('stay untouched by a patch of something else', () => {
    const patch = { sync: { enabled: true }, vals: { companyName: 'Shop' } };
    // Without `users` in the patch, the known password is neither emptied nor returned.
    expect(takeSecrets(patch, { 'sync.users.u_7.password': 'pw' })).toEqual({ open: patch, secrets: {} });
  });

  it.each([
    'gmail.appPassword',
    'session.token',
    'taxIntegration.fbr.ntn',
    'taxIntegration.pra.productionApiKey.x',
    'sync.users',
  ])('do not include %s', (name) => expect(isSettingsSecret(name)).toBe(false));
});
