/*
 * Runs the whole way of a report, from the settings to the result, against a real HTTP server that
 * plays the authority's program. Before each test a server starts on a free port, and the global
 * fetch is replaced by one that redirects the fixed local addresses there. A test picks the
 * authority with `choose`, sets `answer`, submits, and then looks at the result and at what landed
 * in `received`.
 */
import { createServer, type IncomingHttpHeaders, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { DEFAULTS } from '../settings/defaults';
import type { TaxAuthority } from '../settings/settings';
import type { TaxInvoicePayload, TaxSettings } from './invoice';
import { srbInvoice } from './srbService';
import { submitTaxInvoice } from './submit';

// The authority's program, on a free port instead of its own.
let service: Server;
/**
 * In order of arrival and emptied before each test, so the index tells which submission a request
 * came from.
 */
let received: { url: string | undefined; headers: IncomingHttpHeaders; body: Record<string, unknown> }[];
/**
 * Looked up at each request, so a test can change it between two submissions.
 */
let answer: (response: ServerResponse) => void;
/**
 * A text goes out as it is, which allows a reply that isn't JSON.
 */
const says = (status: number, reply: unknown) => (response: ServerResponse) =>
  response.writeHead(status).end(typeof reply === 'string' ? reply : JSON.stringify(reply));

/**
 * The bill is 500 + 85 - 20 = 565. SRB's figures differ, as its tax is worked out anew.
 */
const sale: TaxInvoicePayload = {
  usin: 'SI-7',
  dateTime: '2026-12-26 18:05:09',
  paymentMethod: 'cash',
  buyer: { name: 'Walk-in Customer' },
  totalSaleValue: 500,
  totalTaxCharged: 85,
  totalQuantity: 2,
  totalDiscount: 20,
  totalBillAmount: 565,
  items: [
    {
      itemCode: 'T1',
      itemName: 'Tea',
      pctCode: '0902.1000',
      quantity: 2,
      taxRate: 17,
      saleValue: 500,
      discount: 0,
      taxCharged: 0,
      totalAmount: 500,
    },
  ],
};
let settings: TaxSettings = DEFAULTS;
/**
 * `changes` comes last and replaces whole entries: who passes `posIds` has to give all three. The
 * spaces around 123 and the blank card rate are there on purpose, for the trimming and the default
 * rate.
 */
const choose = (integrationType: TaxAuthority, changes: object = {}): void =>
  void (settings = {
    vals: DEFAULTS.vals,
    taxIntegration: {
      ...DEFAULTS.taxIntegration,
      status: 'active',
      integrationType,
      posIds: { FBR: ' 123 ', PRA: '456', SRB: 'S-9' },
      pra: { productionApiKey: 'pra-key', ntn: '' },
      srb: { ...DEFAULTS.taxIntegration.srb, posUser: 'till', posPass: 'quiet', taxRateCard: '', taxRateCash: '8' },
      ...changes,
    },
  });

beforeEach(async () => {
  received = [];
  service = createServer((request, response) => {
    let body = '';
    request.on('data', (part) => (body += part));
    request.on('end', () => {
      received.push({ url: request.url, headers: request.headers, body: JSON.parse(body) as Record<string, unknown> });
      answer(response);
    });
  });
  // Port 0 lets the system pick a free one, which `address()` can tell only once the server
  // listens.
  await new Promise<void>((done) => service.listen(0, '127.0.0.1', done));
  const origin = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  // Taken before the stub is in place, or the stub would call itself.
  const send = globalThis.fetch;
  // Only the origin is swapped, so the path under test still arrives. The stub takes effect
  // because `submitToService` looks up its default `fetch` at each call.
  vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
    send(url.replace(/^http:\/\/localhost:(8524|8282)/, origin), init),
  );
});
afterEach(() => {
  vi.unstubAllGlobals();
  // A request left without an answer would otherwise keep the server from closing.
  service.closeAllConnections();
  service.close();
});

test('an accepted sale brings the number of its authority', async () => {
  choose('FBR');
  answer = says(200, { Code: '100', InvoiceNumber: 777 });
  expect(await submitTaxInvoice(sale, settings)).toMatchObject({ ok: true, invoiceNumber: '777' });
  expect(received[0]?.url).toBe('/api/IMSFiscal/GetInvoiceNumberByModel');
  expect(received[0]?.body).toMatchObject({
    POSID: 123,
    USIN: 'SI-7',
    RefUSIN: null,
    BuyerNTN: '',
    BuyerCNIC: '',
    PaymentMode: 1,
    FurtherTax: 0,
  });
  // Fifteen fields that both services get, and RefUSIN, FurtherTax and BuyerCNIC. It catches a
  // field added by mistake, which `toMatchObject` would let pass.
  expect(Object.keys(received[0]?.body ?? {})).toHaveLength(18);

  choose('PRA');
  // The answer set for FBR still stands, since PRA's is read in the same way.
  expect(await submitTaxInvoice({ ...sale, paymentMethod: 'bank' }, settings)).toMatchObject({ ok: true });
  expect(received[1]?.headers.authorization).toBe('Bearer pra-key');
  expect(received[1]?.body).toMatchObject({ POSID: 456, PaymentMode: 2, RefUSIN: '' });
  expect(received[1]?.body).not.toHaveProperty('FurtherTax');

  choose('SRB');
  answer = says(200, { resCode: '00', srbInvoiceId: 'SRB1' });
  expect(await submitTaxInvoice(sale, settings)).toMatchObject({ ok: true, invoiceNumber: 'SRB1' });
  expect(received[2]).toMatchObject({
    url: '/pos/SalesInvoiceServices',
    body: { posId: 'S-9', pos_pass: 'quiet', rateValue: 8, taxAmount: 40, netAmount: 520 },
  });
});

describe('a refused one tells why', () => {
  // A sale counts as taken only with the exact success code as a text and a usable number. So a
  // numeric 100, an empty number, one of a million characters and an object all end as refusals,
  // and without a stated reason the HTTP status fills in.
  test.each([
    ['FBR', 200, { Code: 100, InvoiceNumber: '1', Response: 'Wrong POS' }, 'Wrong POS'],
    ['FBR', 200, { Code: '101', Errors: ['No NTN', 'No date'] }, 'No NTN; No date'],
    ['PRA', 200, { Code: '100', InvoiceNumber: '' }, 'PRA rejected the invoice (HTTP 200)'],
    ['PRA', 200, { Code: '100', InvoiceNumber: '9'.repeat(1e6) }, 'PRA rejected the invoice (HTTP 200)'],
    ['SRB', 200, { resCode: '00', srbInvoiceId: { id: 1 } }, 'SRB rejected the invoice (HTTP 200)'],
    ['FBR', 500, 'no JSON', 'FBR rejected the invoice (HTTP 500)'],
    ['SRB', 200, { resCode: '01', message: 'Closed', Response: 'x' }, 'Closed'],
  ] as const)('%s with HTTP %i and %.60j', async (authority, status, reply, error) => {
    choose(authority);
    answer = says(status, reply);
    expect(await submitTaxInvoice(sale, settings)).toMatchObject({ ok: false, error });
  });
});

test('a program that breaks off, is silent or not there ends in a sentence', async () => {
  choose('FBR');
  // Promises 100 bytes and breaks off after one, so the failure comes while the body is read, not
  // before the headers.
  const halfway = (response: ServerResponse) =>
    response.writeHead(200, { 'content-length': 100 }).write('{', () => response.destroy());
  // The loop assigns to the shared `answer` itself, so each round has the server fail in another
  // way.
  for (answer of [(response: ServerResponse) => response.destroy(), halfway])
    expect(await submitTaxInvoice(sale, settings), 'it has the report').toMatchObject({
      ok: false,
      mayBeReported: true,
      error: expect.stringContaining('broke off'),
    });
  answer = () => undefined;
  const soon = AbortSignal.timeout(50);
  // Only the next call gets the short limit; the last submission below has the real ten seconds
  // again.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(soon);
  expect(await submitTaxInvoice(sale, settings)).toMatchObject({
    ok: false,
    error: expect.stringContaining('did not respond in time (10s)'),
  });
  // With the server gone the connection is refused, the case in which the sale surely wasn't
  // reported.
  service.closeAllConnections();
  service.close();
  expect(await submitTaxInvoice(sale, settings)).toMatchObject({
    ok: false,
    mayBeReported: false,
    error: expect.stringContaining('is it installed and running? Check http://localhost:8524/api/IMSFiscal/get'),
  });
});

test('nothing is sent before an authority is set up', async () => {
  choose('FBR', { posIds: { FBR: '12a', PRA: '', SRB: '' } });
  expect(await submitTaxInvoice(sale, settings)).toMatchObject({
    error: expect.stringContaining('FBR is not set up yet'),
  });
  choose('PRA', { pra: { productionApiKey: '', ntn: '' } });
  expect(await submitTaxInvoice(sale, settings)).toMatchObject({
    error: expect.stringContaining('PRA is not set up yet'),
  });
  // The credentials of SRB are filled in here, so it is the status alone that stops the report.
  choose('SRB', { status: 'not_active' });
  expect(await submitTaxInvoice(sale, settings)).toMatchObject({
    error: 'Tax Status is not Active in Settings ▸ Tax Integration',
  });
  expect(received).toEqual([]);
});

test('the tax of SRB is rounded to whole paisa, halves up, and a blank rate means the usual one', () => {
  choose('SRB');
  const taxOf = (totalSaleValue: number): unknown => srbInvoice({ ...sale, totalSaleValue }, settings).taxAmount;
  // At 8 percent 10.05 gives 80.4 hundredths, rounded to 80, and 10.0625 gives exactly 80.5,
  // rounded up to 81.
  expect([taxOf(10.05), taxOf(10.0625)]).toEqual([0.8, 0.81]);
  // A bank payment counts as a card, whose rate `choose` leaves blank, so the default of 13
  // applies.
  expect(srbInvoice({ ...sale, paymentMethod: 'bank', usin: 'x'.repeat(40) }, settings)).toMatchObject({
    rateValue: 13,
    modeOfPay: 'Card',
    invoiceId: 'x'.repeat(29),
  });
});
