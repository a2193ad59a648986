/*
 * Shows a short form for a new product during a sale and passes the finished item to `onSave`. The
 * item's values live in `form`, while the open tab, the refused field and the question about a
 * name in use are kept apart in a second state. Boxes get both through `of`, and each render works
 * out the problems afresh from `form`. Scans fill the barcode if nothing else claims them, and the
 * unit and category dialogs write their results back into `form`.
 */
import { useRef, useState } from 'react';
import { Field, Tab, makeStyles, tokens } from '@fluentui/react-components';
import { ITEM_CATEGORIES, getItemsByCode, useFromBooks } from '#data/books';
import { DEFAULT_ITEM_SETTINGS } from '#data/settings/itemSettings';
import { FormDialog, TabList, refusesFigure, useFreshForm, type SaveRecord, afterSign, type DialogState } from '#kit';
import { TAKES_NAME, TAKES_SCANS, useScans } from '#services/scanning';
import { CameraButton } from '#services/scanning/CameraButton';
import type { ItemInput } from '#shared/records/items';
import { secondOfName } from '../../takenNames';
import { FormBox, problemAt, type OpenForm } from '../full/FormBox';
import { formForNewItem, itemInputOf, problemsOf, type FormProblem } from '../full/itemForm';
import { BoxSize, boxCodeHint } from '../parts/BoxSize';
import { boxChange } from '../parts/boxes';
import { enterToStock } from '../parts/enterToStock';
import { Generate } from '../parts/Generate';
import { newBarcode, newItemCode } from '../parts/newItem';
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

/**
 * Boxes stand side by side while each gets at least 230px: two need 460px and the gap, and below
 * that they stack. The inner `min` lets a box shrink with a row that is narrower than 230px, which
 * would overflow otherwise.
 */
const useStyles = makeStyles({
  row: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fit, minmax(min(230px, 100%), 1fr))',
    gap: tokens.spacingHorizontalM,
    alignItems: 'start',
  },
});

/** Adds a product in the middle of a sale. It asks for the same few things, whatever the item settings are. */
export function PosItemFormDialog({ presetName, presetBarcode, onSave, ...frame }: PosItemFormDialogProps) {
  const styles = useStyles();
  // The barcode goes before the name here, unlike in the props. Both are texts, so the type check
  // wouldn't notice if they were swapped.
  const [form, change] = useFreshForm(frame.open, () => formForNewItem('product', presetBarcode, presetName));
  const [{ tab, refusedFor, second }, show] = useFreshForm(frame.open, () => ({
    tab: 'pricing',
    /** The field that the last Save was refused for. */
    refusedFor: undefined as FormProblem['field'] | undefined,
    /** Asks whether it is another item than the one that has its name. Saving again confirms it. */
    second: undefined as string | undefined,
  }));
  const categories = useFromBooks(() => [...ITEM_CATEGORIES], [], 'categories');
  // The boxes of the open tab. A figure in them that is refused keeps the tab from changing, by
  // click or by Enter. While the stock is blank, Enter in the purchase price, the last box of the
  // pricing tab, opens the stock tab and moves to its quantity.
  const panel = useRef<HTMLDivElement>(null);
  // The chosen units go through `boxChange` and not straight into the form, so that the size of
  // the box follows them. A proposed size that is no whole number leaves its box blank.
  const [choosingUnit, setChoosingUnit] = useState(false);
  const [addCategoryOpen, setAddCategoryOpen] = useState(false);

  useScans(frame.open, {
    take: (barcode) => {
      // The code of another item is the next one to go into the sale.
      const isForSale = getItemsByCode(barcode).length > 0;
      // False leaves the scan to others. That is also the answer while a dialog lies over this
      // one, or when the barcode box is filled: a second scan must not replace the first code.
      if (choosingUnit || addCategoryOpen || isForSale || form.barcode.trim()) return false;
      change({ barcode });
    },
    // The outer call holds on to the form as it is then, and the function it returns puts that
    // whole form back, not just the barcode.
    takeBack: () => () => change(form),
  });

  // Nothing asks what a box holds while the item has no code of one.
  const item = itemInputOf(form.boxBarcode.trim() ? form : { ...form, packQty: '' });
  // The sale may go on without any price.
  const problems = problemsOf(form, DEFAULT_ITEM_SETTINGS).filter(({ isPrice }) => !isPrice);
  // Only the field that stopped the last save shows its problem. As the list is made from the
  // current form, the message goes once the field is mended; another field with a problem is shown
  // at the next save.
  const refused = problems.filter(({ field }) => field === refusedFor);
  // Shown at the name like a problem, but marked as a doubt: it is left out of `problems`, so it
  // doesn't block the next save.
  const doubts: FormProblem[] = second ? [{ field: 'name', message: second, isDoubt: true }] : [];
  const of: OpenForm = { form, change, settings: DEFAULT_ITEM_SETTINGS, problems: [...refused, ...doubts] };
  const save = async (): Promise<boolean> => {
    // The name is looked up only when nothing else is wrong and the question isn't already
    // showing. A first save with a name in use finds its owner, shows the question and stops. The
    // second save finds `second` set, skips the lookup and stores the item.
    const asked = problems.length > 0 || second ? undefined : secondOfName('item', form.name);
    // Comes before the answer, so that a refused save shows its reason too. Without a problem it
    // clears the last one.
    show({ refusedFor: problems[0]?.field, second: asked });
    // `onSave` is reached only with no problem and no new question, and its result decides whether
    // the item counts as saved.
    return problems.length === 0 && !asked && onSave(item);
  };

  // With a box in the form, a price could be taken for that of the whole box.
  const ofOne = form.boxBarcode ? 'Of a single unit, not of the box' : undefined;
  // What both price boxes share; each adds its own field and label.
  const price = { of, isAmount: true, hint: ofOne, ...afterSign('Rs') };

  return (
    <>
      <FormDialog {...frame} title="Add Item" maxWidth={680} primaryLabel="Save" entered={item} onSubmit={save}>
        <div className={styles.row}>
          <FormBox
            {...TAKES_NAME}
            of={of}
            field="name"
            label="Item Name"
            required
            placeholder="e.g. Premium Gizmo"
            onType={(name) => {
              // A confirmation holds for the name it was asked about. Without clearing `second`,
              // another name that is in use would be stored unasked.
              change({ name });
              show({ second: undefined });
            }}
          />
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
          <FormBox
            of={of}
            field="itemCode"
            label="Item Code"
            placeholder="Required"
            onFocus={({ target }) => target.select()}
            contentAfter={
              <Generate label="Auto-generate item code" onClick={() => change({ itemCode: newItemCode() })} />
            }
          />
          <FormBox
            {...TAKES_SCANS}
            of={of}
            field="barcode"
            label="Barcode / SKU"
            hint={boxCodeHint(form, (codes) => change(boxChange(form, codes)))}
            placeholder="Scan or type"
            onFocus={({ target }) => target.select()}
            contentAfter={
              <>
                <Generate label="Auto-generate barcode" onClick={() => change({ barcode: newBarcode() })} />
                <CameraButton onScan={(barcode) => change({ barcode })} />
              </>
            }
          />
        </div>
        {form.boxBarcode !== '' && (
          <div className={styles.row}>
            <FormBox
              {...TAKES_SCANS}
              of={of}
              field="boxBarcode"
              label="Box / Carton Barcode"
              onFocus={({ target }) => target.select()}
            />
            <BoxSize
              unitId={form.unitId}
              size={form.packQty}
              onType={(packQty) => change({ packQty })}
              required
              problem={problemAt(of, 'packQty')}
            />
          </div>
        )}
        <div className={styles.row}>
          <UnitButton unitId={form.unitId} problem={problemAt(of, 'unitId')} onClick={() => setChoosingUnit(true)} />
          <Picture image={form.image} onChange={(image) => change({ image })} />
        </div>
        <TabList
          aria-label="Parts of the form"
          // Or an arrow key would mark a tab, and Tab lead to the boxes of the other one.
          selectTabOnFocus
          selectedValue={tab}
          onTabSelect={(_, { value }) => !refusesFigure(panel.current) && show({ tab: String(value) })}
        >
          <Tab value="pricing">Pricing</Tab>
          <Tab value="stock">Stock</Tab>
        </TabList>
        <div
          ref={panel}
          className={styles.row}
          onKeyDown={
            tab === 'pricing' && form.stock === '' ? enterToStock(panel, () => show({ tab: 'stock' })) : undefined
          }
        >
          {tab === 'stock' ? (
            <FormBox of={of} field="stock" label="Opening Quantity" isAmount />
          ) : (
            <>
              <FormBox {...price} field="salePrice" label="Sale Price" />
              <FormBox {...price} field="purchasePrice" label="Purchase Price" />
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
