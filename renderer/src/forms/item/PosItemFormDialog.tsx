/*
 * Asks for a new product over a sale and hands it to the caller as an `ItemInput`. All that is
 * typed stays as text in one form object, which starts afresh through `useFreshForm`, and becomes
 * numbers only in `itemOf`, once Save finds a name, a unit and a code. The smaller dialogs for
 * units and categories write their answers into that same object. The item itself is left to
 * `onSave`, but a new category or a chosen picture is stored at once, before the item is saved.
 */
import { useRef, useState, type ChangeEvent } from 'react';
import {
  Button,
  Dropdown,
  Field,
  Input,
  Link,
  Option,
  Tab,
  TabList,
  Tooltip,
  makeStyles,
  tokens,
} from '@fluentui/react-components';
import { ArrowSyncRegular, CameraRegular, DismissRegular } from '@fluentui/react-icons';
import {
  ITEM_CATEGORIES,
  UNITS,
  createCategoryAction,
  getCategoryName,
  getItemsByText,
  getUnitShort,
  newestOf,
} from '#data/books';
import {
  AddOption,
  sanitizePositiveNumberInput,
  FormDialog,
  notify,
  reasonOf,
  useFreshForm,
  type SaveRecord,
} from '#kit';
import { StoredImage } from '#services/files/StoredImage';
import { storePicture } from '#services/files/storePicture';
import { TAKES_SCANS } from '#services/scanning';
import { CameraButton } from '#services/scanning/CameraButton';
import type { ItemInput, UnitRow } from '#shared/records/items';
import { AddCategoryDialog } from '../quickAdd/smallForms';
import { PosSelectUnitDialog } from './PosSelectUnitDialog';

interface PosItemFormDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** What the barcode box starts with. */
  presetBarcode: string;
  /**
   * Its answer becomes the answer of the form's own submit, so a false here counts as not saved.
   */
  onSave: SaveRecord<ItemInput>;
}

/**
 * Shares the dropdown with category ids written as text, so it must be told apart before `Number`
 * is applied, which would make NaN of it.
 */
const ADD_CATEGORY = '__add_category__';

/**
 * Runs at each fresh start and not once for the module, so that it sees the categories and units
 * of that moment and makes a new code. Figures start as empty text, which lets a box show its
 * placeholder. With no units in the shop `unitId` is null, and Save is refused until one is
 * chosen.
 */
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

/**
 * Boxes stand side by side while each has 230px: two of them with the 12px gap need 472px, and
 * below that they stack. The inner `min` keeps a box from being wider than a very narrow dialog.
 * `hidden` takes the file input out of sight but leaves it in the page, where it can still be
 * clicked from code.
 */
const useStyles = makeStyles({
  row: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fit, minmax(min(230px, 100%), 1fr))',
    gap: '12px',
    alignItems: 'end',
  },
  picture: { display: 'flex', alignItems: 'center', gap: '8px', minHeight: '40px' },
  preview: { width: '36px', height: '36px', objectFit: 'cover', borderRadius: tokens.borderRadiusMedium },
  link: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  hidden: { display: 'none' },
});

/**
 * Adds a product in the middle of a sale. It always asks for the same few things, whatever the shop's item settings
 * are.
 */
export function PosItemFormDialog({ open, onOpenChange, presetBarcode, onSave }: PosItemFormDialogProps) {
  const styles = useStyles();
  const [form, change] = useFreshForm(open, () => freshForm(presetBarcode));
  const [choosingUnit, setChoosingUnit] = useState(false);
  const [addCategoryOpen, setAddCategoryOpen] = useState(false);

  // Worked out anew at each drawing, so a mark goes away as soon as its gap is filled. A name or
  // code of spaces alone counts as missing.
  const isMissing = { name: !form.name.trim(), unit: !form.unitId, code: !form.itemCode.trim() };
  const save = async (): Promise<boolean> => {
    // Only the first gap is named in the message, in the order name, unit, code. With both name
    // and code empty the message speaks of the name, yet both boxes are marked.
    const missing =
      (isMissing.name && 'Please enter an Item Name') ||
      (isMissing.unit && 'Please select a unit') ||
      (isMissing.code && 'Please enter an Item Code');
    // Set on success too, which clears the marks of an earlier refusal.
    change({ wasRefused: !!missing });
    if (!missing) return onSave(itemOf(form));
    notify({ title: missing, intent: 'warning' });
    return false;
  };
  /** Marks what is missing once somebody tried to save, so that the form goes there. */
  const markOf = (part: keyof typeof isMissing) => ({ 'aria-invalid': form.wasRefused && isMissing[part] });

  // Called as a function and not used as a component. A component defined in here would be a new
  // type at each drawing, and its box would be rebuilt and lose the focus after every key.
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

  // The tabs only change which boxes are drawn. Their texts stay in `form`, so a price typed
  // before turning to Stock is still there and is saved whichever tab is open.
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
              value={getCategoryName(form.categoryId)}
              selectedOptions={[String(form.categoryId ?? '')]}
              onOptionSelect={(_, { optionValue }) =>
                optionValue === ADD_CATEGORY ? setAddCategoryOpen(true) : change({ categoryId: Number(optionValue) })
              }
            >
              <AddOption value={ADD_CATEGORY}>+ Add Category</AddOption>
              {ITEM_CATEGORIES.map(({ id, name }) => (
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
                  <Generate label="Auto-generate barcode" onClick={() => change({ barcode: String(Date.now()) })} />
                  <CameraButton onScan={(barcode) => change({ barcode })} />
                </>
              }
              onChange={(_, { value }) => change({ barcode: value })}
            />
          </Field>
        </div>
        <div className={styles.row}>
          <Button {...markOf('unit')} appearance="primary" onClick={() => setChoosingUnit(true)}>
            {getUnitShort(form.unitId) || 'Select Unit'}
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
      </FormDialog>
      <PosSelectUnitDialog open={choosingUnit} onOpenChange={setChoosingUnit} units={form} onSave={change} />
      <AddCategoryDialog
        open={addCategoryOpen}
        onOpenChange={setAddCategoryOpen}
        onSave={async (name) => {
          // The answer is used only as a yes or no, so the new category has to be looked up
          // afterwards by its name, the newest if several share it. That lookup must wait for the
          // action to finish. If no category has exactly this name, none stays chosen.
          if (!(await createCategoryAction(name))) return false;
          notify({ title: 'Category added', body: name });
          change({ categoryId: newestOf(ITEM_CATEGORIES, (category) => category.name === name)?.id ?? null });
          return true;
        }}
      />
    </>
  );
}

/**
 * The button has only an icon, so the tooltip's `label` relationship is what gives it a name for
 * screen readers.
 */
function Generate({ label, onClick }: { label: string; onClick: () => void }) {
  return (
    <Tooltip content={label} relationship="label">
      <Button appearance="transparent" icon={<ArrowSyncRegular />} onClick={onClick} />
    </Tooltip>
  );
}

/**
 * Keeps no picture of its own: `image` comes from the form and each change goes back through
 * `onChange`, with null for none. The link stands in for the browser's file box by clicking the
 * hidden input.
 */
function Picture({ image, onChange }: { image: string | null; onChange: (image: string | null) => void }) {
  const styles = useStyles();
  const chooser = useRef<HTMLInputElement>(null);
  const choose = async ({ target }: ChangeEvent<HTMLInputElement>): Promise<void> => {
    // Must be read before the value is cleared, because clearing it also empties `files`.
    const file = target.files?.[0];
    // The same file can then be chosen again.
    target.value = '';
    // Nothing was chosen, so the picture there was stays.
    if (!file) return;
    try {
      // The form keeps only the text that `storePicture` gives back, not the file. If storing
      // fails, `onChange` is never reached and the form holds what it held before.
      onChange(await storePicture(file, 'product'));
    } catch (error) {
      notify({ title: "The picture couldn't be kept", body: reasonOf(error), intent: 'error' });
    }
  };
  return (
    <div className={styles.picture}>
      {image ? (
        <>
          <StoredImage src={image} alt="Item" className={styles.preview} />
          <Tooltip content="Remove image" relationship="label">
            <Button appearance="subtle" icon={<DismissRegular />} onClick={() => onChange(null)} />
          </Tooltip>
        </>
      ) : (
        <Link as="button" className={styles.link} onClick={() => chooser.current?.click()}>
          <CameraRegular /> Add Item Image
        </Link>
      )}
      <input
        ref={chooser}
        type="file"
        accept="image/*"
        className={styles.hidden}
        onChange={(event) => void choose(event)}
      />
    </div>
  );
}

/** What the form holds, as an item. A barcode beside the code is one more code that finds it. */
function itemOf(form: ReturnType<typeof freshForm>): ItemInput {
  // `code` is trimmed for the comparison with the item code. With code IC-123456, a barcode of
  // 8901 gives one alternative, ['8901'], while a blank one or IC-123456 again gives an empty
  // list.
  const { name, itemCode, barcode, categoryId, unitId, secondaryUnitId, image } = form;
  const code = barcode.trim();
  // Text that is empty or no number becomes 0 for prices and stock, but null for `conversionRate`,
  // where 0 would be no rate at all. So '12.50' is stored as 12.5 and '' as 0. Purchases are
  // counted in the second unit if there is one, otherwise in the same unit as sales.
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
    conversionRate: Number(form.conversionRate) || null,
    salePrice: Number(form.salePrice) || 0,
    purchasePrice: Number(form.purchasePrice) || 0,
    stock: Number(form.stock) || 0,
  };
}

/** A code that no item has yet, made from the clock. */
function newItemCode(): string {
  // Takes the last six digits of the clock in milliseconds, which come round again after about 17
  // minutes, so each code is looked up first. At 1700000123456 it tries IC-123456, and if that
  // finds an item, IC-123457. The loop ends only with a code that finds nothing.
  for (let time = Date.now(); ; time++) {
    const code = `IC-${String(time).slice(-6)}`;
    if (getItemsByText(code).length === 0) return code;
  }
}

/**
 * Must be in lower case, as a unit's name is trimmed and lowered before it is looked for here. The
 * full name counts only where the short one is empty. The shop's order of units decides between
 * several matches, not the order of this list. Without a match the first unit is taken, and an
 * empty list gives undefined.
 */
const PIECE_NAMES = ['pc', 'pcs', 'piece', 'pieces', 'no', 'nos', 'unit', 'units'];

/** What most things are counted in: pieces, where the shop has them. */
const defaultUnit = (units: readonly UnitRow[]): UnitRow | undefined =>
  units.find(({ short, full }) => PIECE_NAMES.includes((short || full).trim().toLowerCase())) ?? units[0];
