/*
 * Offers the choice of what is printed on a document, grouped into cards from header to footer.
 * Most rows come from lists: `Checks` draws plain switches and `textRows` draws editable texts,
 * some paired with a switch. Pictures go through `pickAndStore`, which asks the host for an image
 * and saves the reference to it. The transaction names open in a dialog of their own.
 */
import { Link } from '@fluentui/react-components';
import { saveSettings, setVal, useSettings } from '#data/settings/settingsStore';
import { Dropdown, notify, notifyFailure, useTarget } from '#kit';
import { pickStoredImage } from '#services/files';
import { HOST_VALS } from '#shared/settings/vals';
import { Card, Line } from '../parts/layout';
import { Checks } from '../parts/switches';
import { ChangeTransactionNamesDialog } from './ChangeTransactionNamesDialog';
import { AMOUNT_WORDS } from './options';
import { ChoiceRow, PictureRow, TextRow, type PrintedText } from './rows';
import { ABOVE_SIGNATURE, BELOW_SIGNATURE, HEADER, ITEM_DETAILS, ITEM_TABLE, TOTALS } from './switches';

/**
 * `field` names the text that is edited and `check` the switch that goes with it. The first three
 * hide their label, so their placeholder tells the user what belongs there.
 */
const HEADER_LINES: readonly PrintedText[] = [
  {
    field: 'companyAddress',
    check: 'pr_address',
    label: 'Address',
    hidesLabel: true,
    placeholder: 'Address',
    hasLines: true,
  },
  { field: 'companyEmail', check: 'pr_email', label: 'Email', hidesLabel: true, placeholder: 'Email' },
  { field: 'companyPhone', check: 'pr_phone', label: 'Phone Number', hidesLabel: true, placeholder: '0300 1234567' },
  {
    field: 'companyTin',
    check: 'pr_companyTin',
    label: 'TIN on Sale',
    placeholder: '348758',
    info: "Your business's own tax registration number, printed next to the company header",
  },
];

/** What stands below every document, unless its switch is off. */
const FOOTER_TEXTS: readonly PrintedText[] = [
  { field: 'description', label: 'Description', placeholder: HOST_VALS.description, hasLines: true },
  { field: 'terms', label: 'Terms and Conditions', hasLines: true },
];

/**
 * These have no `check`, so unlike the header lines they name no switch of their own.
 */
const BANK_LINES: readonly PrintedText[] = [
  { field: 'bankName', label: 'Bank Name' },
  { field: 'bankAccountNo', label: 'Bank Account No.' },
  { field: 'bankIfsc', label: 'Bank IFSC Code' },
];

/**
 * The field name serves as the React key, so a field may appear only once in each list.
 */
const textRows = (texts: readonly PrintedText[]) => texts.map((text) => <TextRow key={text.field} {...text} />);

/** The choice of what is printed on a document, from its header to its footer, in both templates. */
export function ContentControls() {
  // Holds the open state of the names dialog, which is rendered after the cards and opened by the
  // link in the header card.
  const names = useTarget();
  return (
    <>
      <Card title="Print Company Info / Header">
        <TextRow field="companyName" check="pr_companyName" label="Company Name" />
        <PictureRow
          check="pr_companyLogo"
          label="Company Logo"
          link="(Change)"
          onPick={() => pickAndStore('companyLogo', 'Company logo')}
        />
        {textRows(HEADER_LINES)}
        <Checks rows={HEADER} />
        <Line>
          <Link onClick={() => names.show()}>
            <bdi>{'Change Transaction Names >'}</bdi>
          </Link>
        </Line>
      </Card>
      <Card title="Item table">
        <Checks rows={ITEM_TABLE} />
      </Card>
      <Card title="Additional Item Details">
        <Checks rows={ITEM_DETAILS} />
      </Card>
      <Card title="Totals & Taxes">
        <Checks rows={TOTALS} />
        <AmountInWords />
      </Card>
      <Card title="Footer">
        <Checks rows={ABOVE_SIGNATURE} />
        {textRows(FOOTER_TEXTS)}
        <PictureRow
          check="pr_fSignature"
          label="Print Signature Text"
          link="Change Signature"
          onPick={() => pickAndStore('signature', 'Signature')}
        />
        <Checks rows={BELOW_SIGNATURE} />
        {textRows(BANK_LINES)}
      </Card>
      <ChangeTransactionNamesDialog {...names.dialog} />
    </>
  );
}

/**
 * The chosen option is stored as it stands under `amountWords`, so the entries of `AMOUNT_WORDS`
 * are also the stored values. Rewording one would leave an earlier choice without a matching
 * option.
 */
function AmountInWords() {
  return (
    <ChoiceRow label="Amount in Words">
      <Dropdown
        aria-label="Amount in Words"
        size="small"
        options={AMOUNT_WORDS}
        value={useSettings().vals.amountWords}
        onChange={(counting) => setVal('amountWords', counting)}
      />
    </ChoiceRow>
  );
}

/** Lets the owner choose a picture for printed documents, in place of the business profile's. */
async function pickAndStore(key: 'companyLogo' | 'signature', label: string): Promise<void> {
  // Picking and saving share one handler, so a failure in either ends in the same message. The
  // callers do not wait for the result, so the error has to be handled here.
  try {
    // An empty result ends the function with no save and no toast, so the picture in use stays as
    // it is.
    const reference = await pickStoredImage(key);
    if (!reference) return;
    // Sends only the one key, `companyLogo` or `signature`. The toast waits for this save, so it
    // does not announce a picture that failed to be stored.
    await saveSettings({ print: { [key]: reference } });
    notify(`${label} updated`);
  } catch (error) {
    // The label is lowered to fit inside the sentence: "Company logo" gives "Could not load
    // company logo".
    notifyFailure(error, `Could not load ${label.toLowerCase()}`);
  }
}
