/*
 * Draws the form for the labels and starts their printing. Choices and plan come from the parent:
 * each control reports only the fields it changes, and the next plan decides which extra parts
 * appear, such as the forms for a missing barcode or box size. The printer is kept apart from the
 * choices, in its own hook. Printing passes on the current plan, the label size and the chosen
 * device.
 */
import { useRef } from 'react';
import { Button, Checkbox, Field, Input, Label, makeStyles, tokens } from '@fluentui/react-components';
import { PrintRegular } from '@fluentui/react-icons';
import { ITEMS, itemChoice, useFromBooks } from '#data/books';
import { ChoiceBox, DecimalBox, Dropdown, NoticeBar, SegmentedControl, refusesFigure, useAction } from '#kit';
import { Panel, Title } from '#kit/page/cards';
import { printingService, usePrinters } from '#services/printing';
import { LABEL_SIZES } from '#shared/printing/labelPage';
import { BARCODE_TYPES } from './labelCodes';
import { MOST_LABELS, type LabelChoices, type LabelPlan } from './labelPlan';
import { NewBarcode } from './NewBarcode';
import { NewBoxSize } from './NewBoxSize';
import { printLabels } from './printLabels';

const useStyles = makeStyles({
  card: { flex: '1 1 320px' },
  pair: { display: 'grid', gridTemplateColumns: '1fr 1fr', alignItems: 'start', gap: tokens.spacingHorizontalM },
  fields: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fit, minmax(170px, 1fr))',
    columnGap: tokens.spacingHorizontalM,
  },
  wide: { minWidth: 0, width: '100%' },
});

interface LabelSettingsProps {
  choices: LabelChoices;
  plan: LabelPlan;
  onChange: (changed: Partial<LabelChoices>) => void;
}

const TYPES = BARCODE_TYPES.map((type) => ({ key: type, label: type }));

/**
 * The keys are names of boolean choices. Kept as literals, they let one loop both read a choice
 * and report its change by the same key.
 */
const TEXTS = [
  { key: 'showsName', label: 'Show product name' },
  { key: 'showsPrice', label: 'Show price' },
  { key: 'showsCode', label: 'Show barcode text' },
  { key: 'showsNote', label: 'Show additional text' },
] as const;

/** The choice of what goes on the labels, and of their printer. */
export function LabelSettings({ choices, plan, onChange }: LabelSettingsProps) {
  const styles = useStyles();
  // No stored code brings up the form for a new barcode and the hint about a generated one. The
  // list of codes appears only from two upwards, since a single one leaves nothing to choose.
  const { item, storedCodes, storedCode, lacksBoxSize, warning } = plan;
  const items = useFromBooks(() => ITEMS.map(itemChoice), [], 'itemNames');
  // The reader is declared at module level, so the hook gets the same function at each render.
  const { printers, deviceName, choose } = usePrinters(true, readPrinters);
  const { busy, run } = useAction();
  // Wraps the row with the quantity and the size, so that printing can look for a refused figure
  // there.
  const figures = useRef<HTMLDivElement>(null);
  // A refused figure stops the print before the action starts, so the button doesn't turn busy.
  const print = (): void => {
    if (!refusesFigure(figures.current)) void run(() => printLabels(plan, choices.size, deviceName));
  };

  // Choosing an item also clears the stored code, or a code of the last item would be carried over
  // to the new one. A blank id is ignored, since Number('') would ask for item 0. The two forms
  // for missing data are keyed by item, so text typed for one item is gone when another is chosen;
  // "size " keeps their keys apart, as siblings may not share one. For the printer, '' stands for
  // the system default in the list and is turned into null for the hook.
  return (
    <Panel className={styles.card} data-tour="barcode-form">
      <Title>Label settings</Title>
      <Field label="Item">
        <ChoiceBox
          choices={items}
          value={String(item.id)}
          // While another name is being typed, the labels stay those of the last item.
          onChange={(id) => id && onChange({ itemId: Number(id), storedCode: undefined })}
        />
      </Field>
      {storedCode === undefined && <NewBarcode key={item.id} item={item} />}
      {storedCodes.length > 1 && (
        <Field label="Barcode to print">
          <Dropdown
            className={styles.wide}
            options={storedCodes.map(({ code, label }) => ({ value: code, label }))}
            value={storedCode ?? ''}
            onChange={(code) => onChange({ storedCode: code })}
          />
        </Field>
      )}
      {lacksBoxSize && <NewBoxSize key={`size ${item.id}`} item={item} />}
      <Field
        label="Barcode type"
        hint={
          storedCode === undefined ? 'No barcode/SKU saved for this item — using an auto-generated code.' : undefined
        }
      >
        <SegmentedControl
          label="Barcode type"
          options={TYPES}
          value={choices.type}
          onChange={(type) => onChange({ type })}
        />
      </Field>
      <div ref={figures} className={styles.pair}>
        <Field
          label="Quantity"
          hint={Number(choices.quantity) > MOST_LABELS ? `At most ${MOST_LABELS} in one print.` : undefined}
        >
          <DecimalBox
            aria-label="Quantity"
            value={choices.quantity}
            placeholder="1"
            onType={(quantity) => onChange({ quantity })}
          />
        </Field>
        <Field label="Label size">
          <Dropdown
            className={styles.wide}
            options={LABEL_SIZES}
            value={choices.size}
            onChange={(size) => onChange({ size })}
          />
        </Field>
      </div>
      {/* Not in a `Field`: it would give all the checkboxes the same id, and a click on any text would tick the first
          one. */}
      <div role="group" aria-label="Label fields">
        <Label>Label fields</Label>
        <div className={styles.fields}>
          {TEXTS.map(({ key, label }) => (
            <Checkbox
              key={key}
              label={label}
              checked={choices[key]}
              onChange={(_, { checked }) => onChange({ [key]: checked === true })}
            />
          ))}
        </div>
      </div>
      {choices.showsNote && (
        <Input
          aria-label="Additional text"
          placeholder="e.g. SKU, batch no., expiry date"
          value={choices.note}
          onChange={(_, { value }) => onChange({ note: value })}
        />
      )}
      <Field label="Printer" hint="Barcode labels are usually printed on a separate sticker/label printer.">
        <Dropdown
          className={styles.wide}
          options={[
            { value: '', label: 'System default' },
            ...printers.map(({ name, displayName }) => ({ value: name, label: displayName || name })),
          ]}
          value={deviceName ?? ''}
          onChange={(name) => choose(name || null)}
        />
      </Field>
      {warning && <NoticeBar intent="warning">{warning}</NoticeBar>}
      <Button appearance="primary" icon={<PrintRegular />} disabledFocusable={busy} onClick={print}>
        Print Barcodes
      </Button>
    </Panel>
  );
}

/**
 * Both questions are asked at once and answered in a single yield; if either fails, nothing is
 * yielded and the error goes to whoever reads the generator. The functions are taken off the
 * service and called bare, so they may not depend on `this`.
 */
async function* readPrinters() {
  const { listSystemPrinters, getEffectiveDefaultPrinter } = printingService;
  const [printers, byDefault] = await Promise.all([listSystemPrinters(), getEffectiveDefaultPrinter()]);
  yield { printers, byDefault };
}
