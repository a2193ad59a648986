/*
 * Edits the bill of materials of an item: rows of raw materials and rows of other costs, with an
 * estimated total beneath. The rows live in `form.bom`, and each edit, addition or removal puts a
 * new array there through `change`. `ManufacturingPanel` gives every row an `onChange` that knows
 * its place, and `MaterialCells` or `CostCells` calls it with just the fields that changed.
 * Prices, line costs and the total are worked out from the rows by the helpers of `./bom` and are
 * not written back to the form.
 */
import { Button, Field, Input, makeStyles, tokens } from '@fluentui/react-components';
import { ITEMS, getItemById, getUnitShort, itemChoice, useFromBooks } from '#data/books';
import {
  ChoiceBox,
  DecimalBox,
  LINE,
  RemoveRowButton,
  type Choice,
  afterSign,
  passesFocusOn,
  windowUpTo,
  Dropdown,
} from '#kit';
import {
  EMPTY_BOM_COST_ROW,
  EMPTY_BOM_MATERIAL_ROW,
  bomLineCost,
  bomMaterialPricePerUnit,
  rawMaterialUnitOptions,
  totalEstimatedCost,
  type BomFormRow,
} from './bom';
import type { OpenForm } from './FormBox';

/**
 * Used as a key inside the styles below, where it lets the wide cell fill a line and the small
 * ones wrap about two to a line.
 */
const NARROW = windowUpTo(480);

const useStyles = makeStyles({
  panel: { display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: tokens.spacingHorizontalS },
  heading: { fontWeight: tokens.fontWeightSemibold, overflowWrap: 'anywhere' },
  card: {
    display: 'flex',
    alignItems: 'end',
    gap: tokens.spacingHorizontalS,
    padding: `${tokens.spacingVerticalSNudge} ${tokens.spacingHorizontalXS} ${tokens.spacingVerticalS} ${tokens.spacingHorizontalS}`,
    border: LINE,
    borderRadius: tokens.borderRadiusXLarge,
  },
  cells: { flex: 1, minWidth: 0, display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalS },
  place: {
    alignSelf: 'start',
    marginTop: tokens.spacingVerticalXXL,
    lineHeight: '32px',
    color: tokens.colorNeutralForeground3,
  },
  wide: { flex: '3 1 150px', minWidth: 0, [NARROW]: { flexBasis: '100%' } },
  cell: { flex: '1 1 76px', minWidth: 0, [NARROW]: { flexBasis: '40%' } },
  box: { minWidth: 0 },
  figure: { lineHeight: '32px', whiteSpace: 'nowrap', fontVariantNumeric: 'tabular-nums' },
  buttons: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalS },
  total: {
    display: 'flex',
    justifyContent: 'space-between',
    paddingTop: tokens.spacingVerticalS,
    borderTop: LINE,
    fontWeight: tokens.fontWeightSemibold,
  },
});

/**
 * Rounds for display only; sums are made from the unrounded figures, so the lines shown may differ
 * from the total by a paisa.
 */
const money = (amount: number): string => `Rs. ${amount.toFixed(2)}`;

/** A gram of sugar costs Rs. 0.147. */
const unitPrice = (price: number): string =>
  price < 1 ? `Rs. ${price.toFixed(4).replace(/0{1,2}$/, '')}` : money(price);

/** The materials and other costs of making one of the item. */
export function ManufacturingPanel({ of: { form, change } }: { of: OpenForm }) {
  const styles = useStyles();
  // Undefined for an item that is not saved yet. No id equals that, so all products are offered.
  const ownId = form.opened?.id;
  // The products that an item can be made of: all but itself.
  const materials = useFromBooks(
    () => ITEMS.filter(({ id, kind }) => kind === 'product' && id !== ownId).map(itemChoice),
    [ownId],
    'itemNames',
  );
  const { bom } = form;
  // Depends on the books as well as on the rows, since a material's price can change while its row
  // stays the same.
  const total = useFromBooks(() => totalEstimatedCost(bom), [bom], 'items');
  const unitName = useFromBooks(() => getUnitShort(form.unitId), [form.unitId], 'units');
  // Reads "1 Kg Sugar". A missing unit is dropped without leaving a double space, giving "1
  // Sugar", and a blank name gives "1 Kg item".
  const one = ['1', unitName, form.name || 'item'].filter(Boolean).join(' ');
  return (
    <div className={styles.panel}>
      <div className={styles.heading}>Raw materials for {one}</div>
      {bom.map((row, place) => {
        // Lays the changed fields over this row and keeps the others as they are. It starts from
        // the `bom` of the current render, so two calls within one event would lose the first
        // change; fields that belong together must come in one call.
        const onChange = (part: Partial<BomFormRow>): void =>
          change({ bom: bom.map((other, index) => (index === place ? { ...row, ...part } : other)) });
        // A row is known by its place alone. When one is removed, those below move up into its
        // elements, so what a row shows has to come from `row` and not from state kept in its
        // cells.
        return (
          <div key={place} ref={passesFocusOn} role="group" aria-label={`Row ${place + 1}`} className={styles.card}>
            {row.lineType === 'material' && <span className={styles.place}>{place + 1}</span>}
            <div className={styles.cells}>
              {row.lineType === 'material' ? (
                <MaterialCells row={row} onChange={onChange} materials={materials} />
              ) : (
                <CostCells row={row} onChange={onChange} />
              )}
            </div>
            <RemoveRowButton onRemove={() => change({ bom: bom.filter((_, index) => index !== place) })} />
          </div>
        );
      })}
      <div className={styles.buttons}>
        <Button onClick={() => change({ bom: [...bom, EMPTY_BOM_MATERIAL_ROW] })}>+ Add row</Button>
        <Button onClick={() => change({ bom: [...bom, EMPTY_BOM_COST_ROW] })}>+ Add additional cost</Button>
      </div>
      <div className={styles.total}>
        <span>Total Estimated Cost</span>
        <span>{money(total)}</span>
      </div>
    </div>
  );
}

interface CellsProps {
  /**
   * Both kinds of row have this one shape, and `lineType` tells which cells are drawn for it.
   */
  row: BomFormRow;
  onChange: (part: Partial<BomFormRow>) => void;
}

/**
 * Draws a material row. Only the material, quantity and unit can be edited; price and cost follow
 * from them at each render.
 */
function MaterialCells({ row, onChange, materials }: CellsProps & { materials: readonly Choice[] }) {
  const styles = useStyles();
  const { rawMaterialId, unitId } = row;
  // Read from the books by id, so a row whose material is not found there shows an empty choice
  // and a disabled unit list.
  const material = useFromBooks(() => getItemById(rawMaterialId), [rawMaterialId], 'items');
  // The units offered depend on the material, not on the unit that the row has now.
  const units = useFromBooks(() => rawMaterialUnitOptions(rawMaterialId), [rawMaterialId], 'items', 'units');
  const unitName = useFromBooks(() => getUnitShort(unitId), [unitId], 'units');
  // Sets the material and its unit in a single `onChange`, as a second call would start from the
  // old row and undo the first.
  const choose = (value: string): void => {
    // An emptied choice arrives as "", which `Number` turns into 0 and `||` into null; "12"
    // becomes 12.
    const chosen = Number(value) || null;
    // The old unit may not be one that the new material is counted in, so the first of its own
    // units is taken, or null where it has none.
    onChange({ rawMaterialId: chosen, unitId: rawMaterialUnitOptions(chosen)[0]?.id ?? null });
  };
  return (
    <>
      <Field label="Raw material" className={styles.wide}>
        <ChoiceBox
          choices={materials}
          placeholder="Select raw material"
          value={material?.kind === 'product' ? String(material.id) : ''}
          onChange={choose}
        />
      </Field>
      <Field label="Qty" className={styles.cell}>
        <DecimalBox value={row.qty} onType={(qty) => onChange({ qty })} />
      </Field>
      <Field label="Unit" className={styles.cell}>
        <Dropdown
          className={styles.box}
          placeholder="Unit"
          disabled={!material}
          options={units.map(({ id, short }) => ({ value: String(id), label: short }))}
          text={material ? unitName || '—' : ''}
          value={String(unitId ?? '')}
          onChange={(id) => onChange({ unitId: Number(id) })}
        />
      </Field>
      <Field label="Price/unit" className={styles.cell}>
        <span className={styles.figure}>{unitPrice(bomMaterialPricePerUnit(row))}</span>
      </Field>
      <Field label="Cost" className={styles.cell}>
        <span className={styles.figure}>{money(bomLineCost(row))}</span>
      </Field>
    </>
  );
}

/**
 * Draws a row for a cost without a material, such as labor. The amount is typed in directly, so
 * there is no quantity, unit or price to work out.
 */
function CostCells({ row, onChange }: CellsProps) {
  const styles = useStyles();
  return (
    <>
      <Field label="Description" className={styles.wide}>
        <Input
          className={styles.box}
          autoComplete="off"
          placeholder="e.g. Labor cost, Packaging"
          value={row.label}
          onChange={(_, { value }) => onChange({ label: value })}
        />
      </Field>
      <Field label="Cost" className={styles.cell}>
        <DecimalBox {...afterSign('Rs')} value={row.cost} onType={(cost) => onChange({ cost })} />
      </Field>
    </>
  );
}
