/*
 * Turns a printout into the flat, ready-to-print fields of a paper-roll receipt. `thermalOf`
 * passes the same printout to its helpers, which make the items, the totals and the footer.
 * Switches are asked through `on` here, so the template gets finished texts and flags and needs no
 * settings. Texts of parts that are off are often empty, and the template leaves those out.
 */
import { lookUp } from '#basics/lookUp';
import { num } from '../records/values';
import { shownPercent } from '../rules/amounts';
import { isolated } from './direction';
import type { LineFigures } from './figures';
import type { ThermalItem, ThermalModel, TotalLine } from './modelFields';
import {
  descriptionOf,
  extraFieldsFor,
  isGiven,
  paymentTotals,
  shownTotals,
  titleOf,
  wholesaleTotals,
  type Printout,
} from './printout';
import { TH_WIDTHS, thermalTheme } from './themes';

const MOST_EXTRA_LINES = 8;

/** The fields of the print model that only receipts on a paper roll use. */
export function thermalOf(printout: Printout): ThermalModel {
  const { settings, doc, figures, on, grp, hasLines, serialOn } = printout;
  const theme = thermalTheme(settings.print.thermalTheme);
  const thFooter = footerLines(printout);
  // Cut to a whole number first, then held between 0 and the limit: 2.9 gives 2 blank lines, -2
  // gives none and 12 gives 8.
  const extraLines = Math.min(MOST_EXTRA_LINES, Math.max(0, Math.trunc(num(settings.vals.extraLines))));
  // Two texts here are matched by thermalReceipt.ts: `thWidth` is compared with the width of the
  // narrowest roll, and `2px double` in `thDiv` is replaced. A change of their form must be made
  // there too.
  return {
    thWidth: lookUp(TH_WIDTHS, settings.print.pageSize) ?? '300px',
    thDiv: `2px ${theme.div} #000`,
    thBand: theme.band,
    thHdrColor: theme.hdrColor,
    thGrid: theme.grid ?? false,
    thCenterAlign: theme.center ? 'center' : 'left',
    thTitle: titleOf(printout),
    thItems: printout.shownLines.map((line, place) => thermalItem(printout, line, place)),
    thSerialOn: serialOn,
    thTotals: thermalTotals(printout),
    thFooter,
    thHasFooter: thFooter.length > 0,
    thExtraArr: Array.from({ length: extraLines }, (_, k) => ({ k })),
    thTotalQtyOn: hasLines && on('pr_totalQty'),
    thTotalQtyStr: `Total Items: ${doc.items.length}   Qty: ${grp(figures.qty)}`,
    thThanks: '*** Thank you, visit again ***',
  };
}

/**
 * A line with an `entry` shows its date and balance in place of quantity, serial and rate, and its
 * `qty` stays empty. The three spaces that join `meta` are also where `metaOf` splits it again, so
 * both must use the same separator.
 */
function thermalItem(printout: Printout, line: LineFigures, place: number): ThermalItem {
  const { on, money, grp, serialOn } = printout;
  const { name, qty, discP, taxP, descr, entry } = line.item;
  const unit = on('pr_units') ? line.item.unit : '';
  const rate = printout.price(line.item.price);
  // Empty both when serials are off and when the item has none. The table prints a dash for the
  // second case.
  const serial = serialOn && isGiven(line.item.serial) ? line.item.serial : '';
  const meta = [
    unit ? `${grp(qty)} ${isolated(unit)}` : grp(qty),
    serial && `SrNo ${isolated(serial)}`,
    on('pr_mrp') && line.item.mrp !== undefined && `MRP ${printout.price(line.item.mrp)}`,
    rate,
  ];
  const extraLines = extraFieldsFor(printout, line);
  const balance = entry && `Balance ${money(entry.balance)}`;
  return {
    idx: String(place + 1),
    showIdx: on('pr_sNo'),
    name,
    meta: (entry ? [entry.date, balance] : meta).filter(Boolean).join('   '),
    amount: money(line.amount),
    isEntry: entry !== undefined,
    qty: entry ? '' : grp(qty),
    rate,
    unit,
    serial,
    taxStr: on('pr_taxDetails') && taxP > 0 ? `Tax ${shownPercent(taxP)}% (Rs ${money(line.tax)})` : '',
    discStr: on('pr_taxDetails') && discP > 0 ? `Disc ${shownPercent(discP)}% (Rs ${money(line.disc)})` : '',
    showDescr: on('pr_descr') && descr !== '',
    descr,
    hasExtra: extraLines.length > 0,
    extraLines,
  };
}

/**
 * The rows stand in printing order, each with its condition last. A discount of zero is left out,
 * while tax shows even at zero once tax details are on.
 */
function thermalTotals(printout: Printout): TotalLine[] {
  const { figures, on, money, hasLines } = printout;
  const taxDetails = hasLines && on('pr_taxDetails');
  const totals = shownTotals([
    ['Sub Total', money(figures.subTotal), hasLines],
    ...wholesaleTotals(printout),
    ['Discount', `-${money(figures.discount)}`, taxDetails && figures.discount > 0],
    ['Tax', money(figures.tax), taxDetails],
    ['Total', money(figures.grandTotal), true],
    ...paymentTotals(printout),
  ]);
  const wt = on('pr_textStyling') ? '700' : '400';
  // The grand total is found by its label, so renaming `Total` above without changing this test
  // would lose its bold type.
  return totals.map(([label, value]) =>
    label === 'Total' ? { label, value, bold: true, wt: '700' } : { label, value, wt },
  );
}

/**
 * Each text is paired with the value that decides whether it shows, and an empty value drops just
 * that line. All texts are built before the filter runs, so missing notes need their fallback to
 * an empty string.
 */
function footerLines(printout: Printout): string[] {
  const { settings, doc, on } = printout;
  const { vals } = settings;
  const description = descriptionOf(printout);
  const bank = on('pr_bankDetails');
  const lines: [shown: unknown, text: string][] = [
    [description, `Description: ${isolated(description)}`],
    [on('pr_fTerms') && vals.terms, vals.terms],
    [doc.notes, `Notes: ${isolated(doc.notes ?? '')}`],
    [bank && vals.bankName, `Bank: ${isolated(vals.bankName)}`],
    [bank && vals.bankAccountNo, `A/C No: ${isolated(vals.bankAccountNo)}`],
    [bank && vals.bankIfsc, `IFSC: ${isolated(vals.bankIfsc)}`],
    [on('pr_fPayMode'), `Payment Mode: ${doc.payMode || 'Cash'}`],
    [on('pr_fReceived'), 'Received by: ____________'],
    [on('pr_fDelivered'), 'Delivered by: ____________'],
    [on('pr_fAck'), 'Acknowledgement: ____________'],
  ];
  return lines.filter(([isShown]) => isShown).map(([, text]) => text);
}
