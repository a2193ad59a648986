/*
 * Writes parties and documents into a test shop and checks what then stands in its tables, either
 * by SQL or read back through hydrateParties. The tests follow a party from creation through edits
 * of its address, tax number, phone and opening balance to its deletion. Each opens a shop of its
 * own, so they share no rows.
 */
import { expect, it } from 'vitest';
import { hydrateParties } from '../read/masterData';
import { CUSTOMER, SUPPLIER, USER, draftOf, openTestShop } from './testShop';

it('stores what the form says, and a name even when it says none', async () => {
  const shop = openTestShop();
  await shop.write({
    kind: 'createParty',
    form: { name: ' Dar ', phone: '+92300', gstin: 'NTN-7', openingBalance: '150.5', address: 'Mall Road' },
  });
  // A name of blanks trims to nothing and becomes New Party, and an empty tax number is stored as
  // null, not as an empty string.
  await shop.write({ kind: 'createParty', form: { name: '  ', gstin: '' } });
  expect(shop.rows('SELECT * FROM companies ORDER BY id DESC LIMIT 2').reverse()).toMatchObject([
    {
      name: 'Dar',
      company: 'Dar',
      phone: '+92300',
      email: '',
      gst_no: 'NTN-7',
      opening_balance: 150.5,
      address: 'Mall Road',
      group_name: 'Combined',
      sync: 0,
    },
    { name: 'New Party', phone: '', gst_no: null, opening_balance: 0, combine_group: 'Combined', customer_group_id: 3 },
  ]);
});

// Stored as a number, 0712345 would lose its zero, the twenty digits would be rounded and 12e3
// would become 12000.
it.each(['0712345', '12345678901234567890', '12e3'])('reads the tax number %s back as it was typed', async (gstin) => {
  const shop = openTestShop();
  await shop.write({ kind: 'updateParty', id: CUSTOMER, changes: { name: 'Asif', gstin } });
  expect((await hydrateParties(shop.exec)).find(({ id }) => id === CUSTOMER)?.gstin).toBe(gstin);
});

it('sends an edit of a party that the cloud knows, and reports its deletion by the id there', async () => {
  const shop = openTestShop();
  // The local id and 9876 differ, so the deletion below shows which of the two it reports.
  const [party] = shop.rows(
    `INSERT INTO companies (name, company, group_name, last_updated, sync, remote_id) VALUES ('A', 'A', 'x', '2020-01-01T00:00:00.000Z', 1, 9876) RETURNING id`,
  );
  const id = Number(party?.id);
  await shop.write({ kind: 'updateParty', id, changes: { name: 'B' } });
  // Only createParty writes the combined group, so an edit leaves the group at x. The sync mark
  // stays 1 as well: what tells of the edit is the newer last_updated.
  const [edited] = shop.rows('SELECT name, group_name, sync, last_updated FROM companies WHERE id = ?', id);
  expect(edited).toMatchObject({ name: 'B', group_name: 'x', sync: 1 });
  expect(String(edited?.last_updated) > '2020-01-02').toBe(true);

  await shop.write({ kind: 'deleteParty', id });
  expect(shop.rows('SELECT * FROM companies WHERE id = ?', id)).toEqual([]);
  expect(shop.rows('SELECT user_id, del_id, type, sync FROM deleted_tavo')).toEqual([
    { user_id: USER, del_id: 9876, type: 6, sync: 0 },
  ]);
});

it.each([
  ['Mall Road, Lahore, Pakistan', { address: 'Mall Road', city: 'Lahore', country: 'Pakistan' }],
  ['Canal Road, Lahore, Pakistan', { address: 'Canal Road', city: 'Lahore', country: 'Pakistan' }],
  ['Lahore, Pakistan', { address: '', city: 'Lahore', country: 'Pakistan' }],
  ['Mall Road, Multan', { address: 'Mall Road, Multan', city: '', country: '' }],
  ['', { address: '', city: '', country: '' }],
])('reads the address "%s" back as it was saved, and keeps the city while it is named', async (address, columns) => {
  const shop = openTestShop();
  // Gives the parties a stored place of Lahore, Pakistan, with which the typed addresses in the
  // table do or don't end.
  shop.db.exec(`UPDATE companies SET address = 'Mall Road', city = 'Lahore', country = 'Pakistan'`);
  await shop.write({ kind: 'updateParty', id: CUSTOMER, changes: { name: 'Asif', address } });
  expect((await hydrateParties(shop.exec)).find(({ id }) => id === CUSTOMER)?.address).toBe(address);
  expect(shop.rows('SELECT address, city, country FROM companies WHERE id = ?', CUSTOMER)).toEqual([columns]);
});

it('keeps a phone number that was typed on a bill of a party without one', async () => {
  const shop = openTestShop();
  const phone = () => shop.rows('SELECT phone FROM companies WHERE id = ?', CUSTOMER);
  await shop.write({ kind: 'updateParty', id: CUSTOMER, changes: { phone: '' } });
  await shop.post(draftOf('sale-invoices', { partyId: CUSTOMER, partyPhone: '+923001234567' }));
  await shop.post(draftOf('sale-invoices', { partyId: CUSTOMER, partyPhone: '+923007654321', ref: 'INV-2' }));
  expect(phone()).toEqual([{ phone: '+923001234567' }]);
});

it('keeps the opening balance of who was there before the closed day, and no other', async () => {
  const shop = openTestShop();
  const changes = { openingBalance: 900 };
  const edit = (id: number, also: object = {}) =>
    shop.write({ kind: 'updateParty', id, changes: { ...changes, ...also } });
  // Puts the supplier's last change inside 2024, so its balance counts from a day in the year that
  // is closed below.
  shop.db.exec(`UPDATE companies SET last_updated = '2024-06-01T09:00:00.000Z' WHERE id = ${SUPPLIER}`);
  await shop.post(draftOf('sale-invoices', { date: '31/12/2024' }));
  await shop.write({ kind: 'createParty', form: { name: 'New here', openingBalance: 100 } });
  const newcomer = shop.number("SELECT id FROM companies WHERE name = 'New here'");
  // Has to come before the year is closed. It also stamps the customer as changed now, so what
  // holds its balance in 2024 afterwards is the bill of 31/12/2024.
  await edit(CUSTOMER, { openingBalance: 50 });
  await shop.write({ kind: 'closeFiscalYear', periodStart: '01/01/2024', periodEnd: '31/12/2024' });

  for (const id of [CUSTOMER, SUPPLIER])
    await expect(edit(id, { name: 'Renamed' })).rejects.toThrow(
      'This opening balance falls within a closed financial year',
    );
  // 50 is what is stored already, so firstDayOf gives an empty day and the rename goes through.
  // The newcomer has no bill and was entered after the closed year, so it may go to 900.
  await edit(CUSTOMER, { openingBalance: 50, name: 'Same balance' });
  await edit(newcomer);
  expect(
    shop.rows('SELECT name, opening_balance FROM companies WHERE id IN (?, ?) ORDER BY id', CUSTOMER, newcomer),
  ).toEqual([
    { name: 'Same balance', opening_balance: 50 },
    { name: 'New here', opening_balance: 900 },
  ]);
});
