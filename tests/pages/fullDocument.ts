/*
 * Builds the input for print tests that should strain a layout: a document of 50 items with long
 * names and large amounts, and settings with the printing checks switched on. Both start from the
 * shared sample and defaults and override only what matters here.
 */
import { sampleDoc, type PrintDoc } from '#shared/printing/document';
import { DEFAULTS } from '#shared/settings/defaults';
import type { ScreenSettings } from '#shared/settings/settings';

/**
 * The second name holds 80 letters without a space, so it fits a narrow column only if words may
 * break.
 */
const NAMES = ['باسمتی چاول 5 کلو', `Extraordinarily long name with ${'Supercalifragilistic'.repeat(4)} in it`, 'Tea'];

/** A document with long texts and everything else that is hard to fit on paper. */
export const fullDoc: PrintDoc = {
  ...sampleDoc(),
  title: null,
  partyName: null,
  notes: 'ادھار 500 روپے، باقی 3 دن میں۔',
  partyGstin: '1234567-8',
  items: Array.from({ length: 50 }, (_, place) => ({
    ...sampleDoc().items[place % 2]!,
    qty: 12.5,
    price: 123_456.75,
    mrp: 130_000,
    name: NAMES[place % 3]!,
  })),
};

/** Everything that can print, prints. */
export function everythingOn(print: object, pr_regDefault: boolean): ScreenSettings {
  const checks = { ...DEFAULTS.checks };
  // `||=` leaves checks that are on as they are and turns on those whose key begins with `pr_`. It
  // works on a copy, so `DEFAULTS` keeps its values for other tests.
  for (const key of Object.keys(checks) as (keyof typeof checks)[]) checks[key] ||= key.startsWith('pr_');
  const vals = {
    ...DEFAULTS.vals,
    bankName: 'Habib Bank',
    bankAccountNo: '0012-3344-5566',
    companyTin: '7654321-0',
    companyAddress: '12 Canal Road, Lahore',
  };
  const taxIntegration = { ...DEFAULTS.taxIntegration, status: 'active', integrationType: 'FBR' } as const;
  // `pr_regDefault` comes after the spread because the loop above has set it to true. In the other
  // order, a caller's `false` would be lost.
  return {
    ...DEFAULTS,
    checks: { ...checks, pr_regDefault },
    vals,
    taxIntegration,
    print: { ...DEFAULTS.print, ...print },
  };
}
