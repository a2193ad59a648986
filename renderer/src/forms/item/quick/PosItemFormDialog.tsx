import { useRef, useState } from 'react';
import { Field, Input, Tab, makeStyles, tokens } from '@fluentui/react-components';
import { ITEM_CATEGORIES, UNITS, getItemsByCode, takenCode, useFromBooks } from '#data/books';
import {
  DOUBTFUL,
  DecimalBox,
  FormDialog,
  TabList,
  refusesFigure,
  useFreshForm,
  type SaveRecord,
  afterSign,
  type DialogState,
} from '#kit';
import { TAKES_NAME, TAKES_SCANS, useScans } from '#services/scanning';
import { CameraButton } from '#services/scanning/CameraButton';
import type { ItemInput } from '#shared/records/items';
import { secondOfName } from '../../takenNames';
import { BoxSize, boxCodeHint } from '../parts/BoxSize';
import { boxChange } from '../parts/boxes';
import { enterToStock } from '../parts/enterToStock';
import { Generate } from '../parts/Generate';
import { defaultUnit, newBarcode, newItemCode } from '../parts/newItem';
import { OpeningStockAdvice } from '../parts/OpeningStockAdvice';
import { Picture } from '../parts/Picture';
import { ADD_CATEGORY, NewCategoryDialog } from '../parts/quickAdds';
import { RecordPicker } from '../parts/RecordPicker';
import { SelectUnitDialog } from '../parts/SelectUnitDialog';
import { UnitButton } from '../parts/UnitButton';

interface PosItemFormDialogProps extends DialogState {
  /** The first texts of the name box and of the barcode box. */
  presetName: string;
  presetBarcode: string;
  onSave: SaveRecord<ItemInput>;
}

interface Problem {
  field: 'name' | 'unit' | 'code' | 'barcode' | 'boxBarcode' | 'packQty';
  message: string;
}

const freshForm = (name: string, barcode: string) => ({
  name,
  barcode,
  boxBarcode: '',
  packQty: '',
  itemCode: newItemCode(),
  salePrice: '',
  purchasePrice: '',
  stock: '',
  conversionRate: '',
  categoryId: ITEM_CATEGORIES[0]?.id ?? null,
  unitId: defaultUnit(UNITS)?.id ?? null,
  secondaryUnitId: null as number | null,
  image: null as string | null,
  tab: 'pricing',
  /** The field that the last Save was refused for. */
  refusedFor: undefined as Problem['field'] | undefined,
  /** Asks whether it is another item than the one that has its name. Saving again confirms it. */
  second: undefined as string | undefined,
});

const useStyles = makeStyles({
  row: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fit, minmax(min(230px, 100%), 1fr))',
    gap: tokens.spacingHorizontalM,
    alignItems: 'start',
  },
});

/**
 * Adds a product in the middle of a sale. It always asks for the same few things, whatever the shop's item settings
 * are.
 */
export function PosItemFormDialog({ open, onOpenChange, presetName, presetBarcode, onSave }: PosItemFormDialogProps) {
  const styles = useStyles();
  const [form, change] = useFreshForm(open, () => freshForm(presetName, presetBarcode));
  const categories = useFromBooks(() => [...ITEM_CATEGORIES], [], 'categories');
  const panel = useRef<HTMLDivElement>(null);
  const [choosingUnit, setChoosingUnit] = useState(false);
  const [addCategoryOpen, setAddCategoryOpen] = useState(false);

  useScans(open, {
    take: (barcode) => {
      // The code of another item is the next one to go into the sale.
      const isForSale = getItemsByCode(barcode).length > 0;
      if (choosingUnit || addCategoryOpen || isForSale || form.barcode.trim()) return false;
      change({ barcode });
    },
    takeBack: () => () => change(form),
  });

  const problems = problemsOf(form);
  const save = async (): Promise<boolean> => {
    const second = problems.length > 0 || form.second ? undefined : secondOfName('item', form.name);
    change({ refusedFor: problems[0]?.field, second });
    return problems.length === 0 && !second && onSave(itemOf(form));
  };
  /** What the last Save was refused for, until it is put right. */
  const problemAt = (field: Problem['field']): string | undefined =>
    form.refusedFor === field ? problems.find((problem) => problem.field === field)?.message : undefined;

  const amount = (label: string, key: 'salePrice' | 'purchasePrice' | 'stock') => (
    <Field label={label} hint={key !== 'stock' && form.boxBarcode ? 'Of a single unit, not of the box' : undefined}>
      <DecimalBox
        {...afterSign(key === 'stock' ? undefined : 'Rs')}
        value={form[key]}
        onType={(text) => change({ [key]: text })}
      />
    </Field>
  );

  return (
    <>
      <FormDialog
        open={open}
        onOpenChange={onOpenChange}
        title="Add Item"
        maxWidth={680}
        primaryLabel="Save"
        entered={itemOf(form)}
        onSubmit={save}
      >
        <div className={styles.row}>
          <Field
            label="Item Name"
            required
            validationState={form.second ? 'warning' : undefined}
            validationMessage={problemAt('name') ?? form.second}
          >
            <Input
              {...TAKES_NAME}
              placeholder="e.g. Premium Gizmo"
              value={form.name}
              {...(form.second && DOUBTFUL)}
              onChange={(_, { value }) => change({ name: value, second: undefined })}
            />
          </Field>
          <Field label="Category">
            <RecordPicker
              rows={categories}
              nameOf={({ name }) => name}
              id={form.categoryId}
              add={{ value: ADD_CATEGORY, label: '+ Add Category', open: () => setAddCategoryOpen(true) }}
              onPick={(categoryId) => change({ categoryId })}
            />
          </Field>
        </div>
        <div className={styles.row}>
          <Field label="Item Code" validationMessage={problemAt('code')}>
            <Input
              placeholder="Required"
              onFocus={({ target }) => target.select()}
              value={form.itemCode}
              contentAfter={
                <Generate label="Auto-generate item code" onClick={() => change({ itemCode: newItemCode() })} />
              }
              onChange={(_, { value }) => change({ itemCode: value })}
            />
          </Field>
          <Field
            label="Barcode / SKU"
            hint={boxCodeHint(form, (codes) => change(boxChange(form, codes)))}
            validationMessage={problemAt('barcode')}
          >
            <Input
              {...TAKES_SCANS}
              placeholder="Scan or type"
              onFocus={({ target }) => target.select()}
              value={form.barcode}
              contentAfter={
                <>
                  <Generate label="Auto-generate barcode" onClick={() => change({ barcode: newBarcode() })} />
                  <CameraButton onScan={(barcode) => change({ barcode })} />
                </>
              }
              onChange={(_, { value }) => change({ barcode: value })}
            />
          </Field>
        </div>
        {form.boxBarcode !== '' && (
          <div className={styles.row}>
            <Field label="Box / Carton Barcode" validationMessage={problemAt('boxBarcode')}>
              <Input
                {...TAKES_SCANS}
                value={form.boxBarcode}
                onFocus={({ target }) => target.select()}
                onChange={(_, { value }) => change({ boxBarcode: value })}
              />
            </Field>
            <BoxSize
              unitId={form.unitId}
              size={form.packQty}
              onType={(packQty) => change({ packQty })}
              required
              problem={problemAt('packQty')}
            />
          </div>
        )}
        <div className={styles.row}>
          <UnitButton unitId={form.unitId} problem={problemAt('unit')} onClick={() => setChoosingUnit(true)} />
          <Picture image={form.image} onChange={(image) => change({ image })} />
        </div>
        <TabList
          aria-label="Parts of the form"
          // Or an arrow key would mark a tab, and Tab lead to the boxes of the other one.
          selectTabOnFocus
          selectedValue={form.tab}
          onTabSelect={(_, { value }) => !refusesFigure(panel.current) && change({ tab: String(value) })}
        >
          <Tab value="pricing">Pricing</Tab>
          <Tab value="stock">Stock</Tab>
        </TabList>
        <div
          ref={panel}
          className={styles.row}
          onKeyDown={
            form.tab === 'pricing' && form.stock === ''
              ? enterToStock(panel, () => change({ tab: 'stock' }))
              : undefined
          }
        >
          {form.tab === 'stock' ? (
            amount('Opening Quantity', 'stock')
          ) : (
            <>
              {amount('Sale Price', 'salePrice')}
              {amount('Purchase Price', 'purchasePrice')}
            </>
          )}
        </div>
        <OpeningStockAdvice stock={form.stock} />
      </FormDialog>
      <SelectUnitDialog
        quick
        open={choosingUnit}
        onOpenChange={setChoosingUnit}
        units={form}
        onSave={(units) => change(boxChange(form, units))}
      />
      <NewCategoryDialog
        open={addCategoryOpen}
        onOpenChange={setAddCategoryOpen}
        onAdded={(categoryId) => change({ categoryId })}
      />
    </>
  );
}

/** All that keeps the form from being saved, in the order in which the user is told. */
function problemsOf(form: ReturnType<typeof freshForm>): Problem[] {
  const { name, unitId, itemCode, boxBarcode, packQty } = form;
  const fieldWith = (code?: string): Problem['field'] =>
    code === itemCode.trim() ? 'code' : code === boxBarcode.trim() ? 'boxBarcode' : 'barcode';
  const taken = takenCode(itemOf(form));
  const checks: [fails: boolean, Problem][] = [
    [!name.trim(), { field: 'name', message: 'Please enter an Item Name' }],
    [!unitId, { field: 'unit', message: 'Please select a unit' }],
    [!itemCode.trim(), { field: 'code', message: 'Please enter an Item Code' }],
    [boxBarcode.trim() !== '' && !(Number(packQty) > 0), { field: 'packQty', message: 'How many does the box hold?' }],
    [taken !== undefined, { field: fieldWith(taken?.code), message: taken?.message ?? '' }],
  ];
  return checks.flatMap(([fails, problem]) => (fails ? [problem] : []));
}

/** The item that the form describes. A barcode beside the code is one more code that finds it. */
function itemOf(form: ReturnType<typeof freshForm>): ItemInput {
  const { name, itemCode, barcode, boxBarcode, categoryId, unitId, secondaryUnitId, image } = form;
  const code = barcode.trim();
  return {
    kind: 'product',
    name: name.trim(),
    itemCode,
    barcode,
    boxBarcode,
    packQty: boxBarcode.trim() ? Number(form.packQty) || null : null,
    categoryId,
    unitId,
    secondaryUnitId,
    image,
    description: '',
    custom: {},
    saleUnitId: unitId,
    purchaseUnitId: secondaryUnitId ?? unitId,
    altBarcodes: code && code !== itemCode.trim() ? [code] : [],
    conversionRate: Number(form.conversionRate) || null,
    salePrice: Number(form.salePrice) || 0,
    purchasePrice: Number(form.purchasePrice) || 0,
    stock: Number(form.stock) || 0,
  };
}
