import { useState } from 'react';
import { Button, Field, Input, Option, Tab, TabList, makeStyles, tokens } from '@fluentui/react-components';
import { ITEM_CATEGORIES, UNITS, getCategoryName, getUnitShort, useFromBooks } from '#data/books';
import { useSettings } from '#data/settings/settingsStore';
import {
  AddOption,
  sanitizePositiveNumberInput,
  Dropdown,
  FormDialog,
  ShownChoice,
  notify,
  useFreshForm,
  type SaveRecord,
} from '#kit';
import { TAKES_SCANS } from '#services/scanning';
import { CameraButton } from '#services/scanning/CameraButton';
import type { ItemInput } from '#shared/records/items';
import { packOfRate } from '#shared/rules/packs';
import { Generate } from '../parts/Generate';
import { defaultUnit, newBarcode, newItemCode } from '../parts/newItem';
import { Picture } from '../parts/Picture';
import { ADD_CATEGORY, NewCategoryDialog } from '../parts/quickAdds';
import { SelectUnitDialog } from '../parts/SelectUnitDialog';

interface PosItemFormDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** The first text of the barcode box. */
  presetBarcode: string;
  onSave: SaveRecord<ItemInput>;
}

const freshForm = (barcode: string) => ({
  name: '',
  barcode,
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
  wasRefused: false,
});

const useStyles = makeStyles({
  row: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fit, minmax(min(230px, 100%), 1fr))',
    gap: tokens.spacingHorizontalM,
    alignItems: 'end',
  },
  advice: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
});

/**
 * Adds a product in the middle of a sale. It always asks for the same few things, whatever the shop's item settings
 * are.
 */
export function PosItemFormDialog({ open, onOpenChange, presetBarcode, onSave }: PosItemFormDialogProps) {
  const styles = useStyles();
  const [form, change] = useFreshForm(open, () => freshForm(presetBarcode));
  const sellsWithoutStock = useSettings().toggles.txn_negative_stock;
  const categories = useFromBooks(() => [...ITEM_CATEGORIES], [], 'categories');
  const categoryName = useFromBooks(() => getCategoryName(form.categoryId), [form.categoryId], 'categories');
  const unitName = useFromBooks(() => getUnitShort(form.unitId), [form.unitId], 'units');
  const [choosingUnit, setChoosingUnit] = useState(false);
  const [addCategoryOpen, setAddCategoryOpen] = useState(false);

  const isMissing = { name: !form.name.trim(), unit: !form.unitId, code: !form.itemCode.trim() };
  const save = async (): Promise<boolean> => {
    const missing =
      (isMissing.name && 'Please enter an Item Name') ||
      (isMissing.unit && 'Please select a unit') ||
      (isMissing.code && 'Please enter an Item Code');
    change({ wasRefused: !!missing });
    if (!missing) return onSave(itemOf(form));
    notify({ title: missing, intent: 'warning' });
    return false;
  };
  /** Marks what is missing once somebody tried to save, so that the form goes there. */
  const markOf = (part: keyof typeof isMissing) => ({ 'aria-invalid': form.wasRefused && isMissing[part] });

  const amount = (label: string, key: 'salePrice' | 'purchasePrice' | 'stock') => (
    <Field label={label}>
      <Input
        inputMode="decimal"
        placeholder="0"
        contentBefore={key === 'stock' ? undefined : 'Rs'}
        value={form[key]}
        onChange={(_, { value }) => change({ [key]: sanitizePositiveNumberInput(value) })}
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
        onSubmit={save}
      >
        <div className={styles.row}>
          <Field label="Item Name" required>
            <Input
              {...markOf('name')}
              placeholder="e.g. Premium Gizmo"
              value={form.name}
              onChange={(_, { value }) => change({ name: value })}
            />
          </Field>
          <Field label="Category">
            <Dropdown
              button={<ShownChoice>{categoryName}</ShownChoice>}
              value={categoryName}
              selectedOptions={[String(form.categoryId ?? '')]}
              onOptionSelect={(_, { optionValue }) =>
                optionValue === ADD_CATEGORY ? setAddCategoryOpen(true) : change({ categoryId: Number(optionValue) })
              }
            >
              <AddOption value={ADD_CATEGORY}>+ Add Category</AddOption>
              {categories.map(({ id, name }) => (
                <Option key={id} value={String(id)}>
                  {name}
                </Option>
              ))}
            </Dropdown>
          </Field>
        </div>
        <div className={styles.row}>
          <Field label="Item Code">
            <Input
              {...markOf('code')}
              placeholder="Required"
              value={form.itemCode}
              contentAfter={
                <Generate label="Auto-generate item code" onClick={() => change({ itemCode: newItemCode() })} />
              }
              onChange={(_, { value }) => change({ itemCode: value })}
            />
          </Field>
          <Field label="Barcode / SKU">
            <Input
              {...TAKES_SCANS}
              placeholder="Scan or type"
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
        <div className={styles.row}>
          <Button {...markOf('unit')} appearance="primary" onClick={() => setChoosingUnit(true)}>
            {unitName || 'Select Unit'}
          </Button>
          <Picture image={form.image} onChange={(image) => change({ image })} />
        </div>
        <TabList selectedValue={form.tab} onTabSelect={(_, { value }) => change({ tab: String(value) })}>
          <Tab value="pricing">Pricing</Tab>
          <Tab value="stock">Stock</Tab>
        </TabList>
        <div className={styles.row}>
          {form.tab === 'stock' ? (
            amount('Opening Quantity', 'stock')
          ) : (
            <>
              {amount('Sale Price', 'salePrice')}
              {amount('Purchase Price', 'purchasePrice')}
            </>
          )}
        </div>
        {!sellsWithoutStock && (
          // An empty line takes the place of the advice, so that nothing moves while the quantity is typed.
          <span className={styles.advice}>
            {Number(form.stock) > 0
              ? '\u00a0'
              : "Without an opening quantity under Stock, this item can't be sold yet."}
          </span>
        )}
      </FormDialog>
      <SelectUnitDialog quick open={choosingUnit} onOpenChange={setChoosingUnit} units={form} onSave={change} />
      <NewCategoryDialog
        open={addCategoryOpen}
        onOpenChange={setAddCategoryOpen}
        onAdded={(categoryId) => change({ categoryId })}
      />
    </>
  );
}

/** The item that the form describes. A barcode beside the code is one more code that finds it. */
function itemOf(form: ReturnType<typeof freshForm>): ItemInput {
  const { name, itemCode, barcode, categoryId, unitId, secondaryUnitId, image } = form;
  const code = barcode.trim();
  const conversionRate = Number(form.conversionRate) || null;
  return {
    kind: 'product',
    name: name.trim(),
    itemCode,
    barcode,
    categoryId,
    unitId,
    secondaryUnitId,
    image,
    description: '',
    custom: {},
    saleUnitId: unitId,
    purchaseUnitId: secondaryUnitId ?? unitId,
    altBarcodes: code && code !== itemCode.trim() ? [code] : [],
    conversionRate,
    packQty: packOfRate(conversionRate),
    salePrice: Number(form.salePrice) || 0,
    purchasePrice: Number(form.purchasePrice) || 0,
    stock: Number(form.stock) || 0,
  };
}
