import { useEffect, useRef } from 'react';
import { Tab, makeStyles, tokens } from '@fluentui/react-components';
import { createItemAction, getItemById, getItemsByCode, getItemsByText, newestOf, updateItemAction } from '#data/books';
import { DEFAULT_ITEM_SETTINGS, useItemSettings } from '#data/settings/itemSettings';
import { useSettings } from '#data/settings/settingsStore';
import { focusOn, FormDialog, TabList, refusesFigure, useFreshForm, windowUpTo, type DialogState } from '#kit';
import { useScans } from '#services/scanning';
import { nameWithSize, type ItemInput, type ItemRow } from '#shared/records/items';
import { itemEditOf } from '#shared/rules/itemEdits';
import { secondOfName } from '../takenNames';
import type { OpenForm } from './full/FormBox';
import { CodeRows, TopRow } from './full/FormHeader';
import {
  formForNewItem,
  formOfItem,
  itemChangesOf,
  itemInputOf,
  lacksBarcode,
  offersCodes,
  overtakenFigures,
  problemsOf,
  stockInOtherUnit,
  type FormProblem,
  type ItemFormState,
} from './full/itemForm';
import { ManufacturingPanel } from './full/ManufacturingPanel';
import { PricingPanel } from './full/PricingPanel';
import { ItemBatchesDialog, ItemDateDialog, ItemSerialsDialog } from './full/stockDialogs';
import { totalQty } from './full/stockRows';
import { StockPanel, type StockDialog } from './full/StockPanel';
import { boxChange } from './parts/boxes';
import { enterToStock } from './parts/enterToStock';
import { OpeningStockAdvice } from './parts/OpeningStockAdvice';
import { QUICK_ADDS, type QuickAdds } from './parts/quickAdds';
import { SelectUnitDialog } from './parts/SelectUnitDialog';

interface ItemFormDialogProps extends DialogState {
  /** The item to change; absent for a new one. */
  editing?: ItemRow | null;
  /** The kind of a new item; a product when absent. */
  defaultKind?: ItemRow['kind'];
  /** The first texts of a new item's name box and barcode box. */
  presetName?: string;
  presetBarcode?: string;
  /** Shows the fields that the shop's settings say. Otherwise it is the short form that suits the middle of a document. */
  isFull?: boolean;
  /** For an opener that has dialogs of its own to add a category, brand or unit. */
  quickAdds?: QuickAdds;
  /** Told the stored item, just before the form closes. */
  onSaved?: (item: ItemRow) => void;
}

type SubDialog = StockDialog | 'category' | 'brand' | 'unit';

const useStyles = makeStyles({
  header: { display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: tokens.spacingHorizontalS, flexShrink: 0 },
  // Only the panel scrolls, so that the tabs stay in view.
  panel: {
    display: 'grid',
    gridTemplateColumns: 'minmax(0, 1fr)',
    alignItems: 'start',
    minHeight: '76px',
    overflowY: 'auto',
    [windowUpTo(767)]: { flexShrink: 0 },
  },
});

/** Adds or changes a product or service. It stores the item itself, and stays open with all that was typed if that fails. */
export function ItemFormDialog(props: ItemFormDialogProps) {
  const { editing, defaultKind, presetName, presetBarcode } = props;
  // Asked for another item while it is open, the form starts afresh.
  return <ItemForm key={[editing?.id, defaultKind, presetName, presetBarcode].join('|')} {...props} />;
}

function ItemForm(props: ItemFormDialogProps) {
  const { editing, defaultKind = 'product', presetName, presetBarcode, ...others } = props;
  const { isFull = false, quickAdds = QUICK_ADDS, onSaved, ...frame } = others;
  const ofShop = useItemSettings();
  const settings = isFull ? ofShop : DEFAULT_ITEM_SETTINGS;
  const styles = useStyles();
  const { checks } = useSettings();
  const [form, set] = useFreshForm(frame.open, () =>
    editing ? formOfItem(editing) : formForNewItem(defaultKind, presetBarcode, presetName),
  );
  const change = (next: Partial<ItemFormState>): void =>
    set('stock' in next ? { countedAt: Date.now(), ...next } : next);
  const panel = useRef<HTMLDivElement>(null);
  const [{ tab, tallest, refusedFor, doubts, dialog }, show] = useFreshForm(frame.open, () => ({
    tab: 'pricing',
    /** The greatest height of a panel so far. All keep it, so that the tabs stay under the pointer. */
    tallest: 0,
    refusedFor: undefined as FormProblem['field'] | undefined,
    /** What the last Save asked about. */
    doubts: [] as readonly FormProblem[],
    dialog: undefined as SubDialog | undefined,
  }));
  const itemCodeRef = useFocusAfter(dialog === 'unit');

  const isProduct = form.kind === 'product';
  useScans(frame.open, {
    take: (barcode) => {
      // In the middle of a document, the code of another item is the next one to go into it.
      const isForDocument = !isFull && (form.barcode === barcode || getItemsByCode(barcode).length > 0);
      const hasRoom = form.barcode === barcode || lacksBarcode(form);
      if (!isProduct || !settings.barcode || dialog || isForDocument || !hasRoom) return false;
      change({ barcode });
    },
    takeBack: () => () => change(form),
  });
  // In the middle of a document nobody is asked for stock: a purchase brings it, and would then count twice.
  const advisesStock = !form.opened && isProduct && isFull;
  const asksForStock = advisesStock && checks.it_stock && tab === 'pricing' && form.stock === '';
  const problems = problemsOf(form, settings);
  const refused = problems.find(({ field }) => field === refusedFor);
  const of: OpenForm = { form, change, settings, problems: refused ? [refused] : doubts };
  /** A code may clash with one that the settings hide. */
  const hasBox = (field: FormProblem['field']): boolean => {
    if (field === 'barcode') return settings.barcode;
    return (field !== 'additionalBarcodes' && field !== 'boxBarcode') || offersCodes(field, form, checks.it_barcode);
  };
  const openDialog = (next: SubDialog): void => show({ dialog: next });
  const frameOf = (which: SubDialog) => ({ open: dialog === which, onOpenChange: () => show({ dialog: undefined }) });

  const saveItem = async (): Promise<boolean> => {
    const news = problems.length > 0 ? undefined : overtakenFigures(form, getItemById(form.opened?.id), settings);
    const asked = problems.length > 0 ? [] : (news?.problems ?? newDoubts(form, doubts));
    const problem = problems[0] ?? asked[0];
    show({ refusedFor: problem?.field, doubts: asked, tab: problem?.isPrice ? 'pricing' : tab });
    if (news) change({ opened: news.opened });
    if (problem && !hasBox(problem.field)) throw new Error(problem.message);
    if (problem) return false;
    const input = itemInputOf(form);
    const { opened } = form;
    const isStored = await (opened
      ? updateItemAction({
          ...itemEditOf(opened, itemChangesOf(form, opened, settings)),
          countedAt: form.countedAt,
        })
      : createItemAction(input));
    const item = opened ? getItemById(opened.id) : itemStoredAs(input);
    if (isStored && item) onSaved?.(item);
    return isStored;
  };

  return (
    <>
      <FormDialog
        {...frame}
        title={form.opened ? 'Edit Item' : isProduct ? 'Add Item' : 'Add Service'}
        maxWidth={680}
        primaryLabel="Save"
        entered={itemInputOf(form)}
        onSubmit={saveItem}
      >
        <div className={styles.header}>
          <TopRow of={of} onOpen={openDialog} />
          {isProduct && <CodeRows of={of} itemCodeRef={itemCodeRef} />}
          <TabList
            aria-label="Parts of the form"
            // Or an arrow key would mark a tab, and Tab lead to the boxes of the other one.
            selectTabOnFocus
            selectedValue={tab}
            onTabSelect={(_, { value }) => {
              if (refusesFigure(panel.current)) return;
              show({ tab: String(value), tallest: Math.max(tallest, heightInSight(panel.current)) });
            }}
          >
            <Tab value="pricing">Pricing</Tab>
            {isProduct && checks.it_stock && <Tab value="stock">Stock</Tab>}
            {isProduct && settings.manufacturing && <Tab value="manufacturing">Manufacturing</Tab>}
          </TabList>
        </div>
        <div
          key={tab}
          ref={panel}
          role="tabpanel"
          className={styles.panel}
          style={{ gridTemplateRows: `minmax(${tallest}px, auto)` }}
          onKeyDown={asksForStock ? enterToStock(panel, () => show({ tab: 'stock' })) : undefined}
        >
          {tab === 'pricing' && <PricingPanel of={of} />}
          {tab === 'stock' && <StockPanel of={of} onOpen={openDialog} />}
          {tab === 'manufacturing' && <ManufacturingPanel of={of} />}
        </div>
        {advisesStock && <OpeningStockAdvice stock={form.stock} />}
      </FormDialog>
      <quickAdds.Category {...frameOf('category')} onAdded={(categoryId) => change({ categoryId })} />
      <quickAdds.Brand {...frameOf('brand')} onAdded={(brandId) => change({ brandId })} />
      <SelectUnitDialog
        {...frameOf('unit')}
        units={form}
        quickAdds={quickAdds}
        onSave={(units) => {
          // A quantity of what is in stock was typed for the units before, and so was an answer given.
          const { stock } = form.opened ? formOfItem(form.opened) : form;
          change({ ...boxChange(form, units), stock });
          show({ doubts: [] });
        }}
      />
      <ItemBatchesDialog
        {...frameOf('batches')}
        rows={form.batches}
        itemId={form.opened?.id}
        // A new item's batches are all that there is of it.
        onSave={(batches) =>
          change(form.opened || batches.length === 0 ? { batches } : { batches, stock: String(totalQty(batches)) })
        }
      />
      <ItemSerialsDialog {...frameOf('serials')} rows={form.serials} onSave={(serials) => change({ serials })} />
      <ItemDateDialog
        {...frameOf('expiryDate')}
        label="Expiry Date"
        dayOfMonth="last"
        value={form.expiryDate}
        onSave={(expiryDate) => change({ expiryDate })}
      />
      <ItemDateDialog
        {...frameOf('mfgDate')}
        label="Manufacturing Date"
        dayOfMonth="first"
        value={form.mfgDate}
        onSave={(mfgDate) => change({ mfgDate })}
      />
    </>
  );
}

/** What Save asks about, unless the last one did: the name of another item, and a stock that counts in another unit. */
function newDoubts(form: ItemFormState, doubts: readonly FormProblem[]): FormProblem[] {
  const { opened } = form;
  // The next size of a shirt has its name.
  const name = nameWithSize(form);
  const second = opened && name === nameWithSize(opened) ? undefined : secondOfName('item', name, opened?.id);
  const asked = [
    { field: 'name', message: second },
    { field: 'unitId', message: stockInOtherUnit(form) },
  ] as const;
  return asked.flatMap(({ field, message }) =>
    !message || doubts.some((doubt) => doubt.message === message) ? [] : { field, message, isDoubt: true },
  );
}

/** How tall a panel may be before the form around it scrolls, as it does on a phone. */
function heightInSight(panel: HTMLElement | null): number {
  const form = panel?.parentElement;
  return form ? panel.offsetHeight - (form.scrollHeight - form.clientHeight) : 0;
}

function itemStoredAs({ itemCode = '' }: ItemInput): ItemRow | undefined {
  return newestOf(getItemsByText(itemCode), (item) => item.itemCode === itemCode.trim());
}

/** A ref for the box that takes the focus when a dialog over the form has closed. */
function useFocusAfter(isOpen: boolean) {
  const box = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (!isOpen) return;
    const input = box.current;
    return () => void requestAnimationFrame(() => focusOn(input));
  }, [isOpen]);
  return box;
}
