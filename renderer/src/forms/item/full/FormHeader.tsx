/*
 * Draws the top of the item form: `TopRow` holds the name, category, brand, unit and picture, and
 * `CodeRows` the codes of a product. Neither keeps form values of its own; both read them from the
 * `OpenForm` they are given and write back through its `change`. Settings, the kind of item and
 * the user's rights decide which boxes appear, so the keyboard path and the column widths are
 * worked out from what is shown. Much of the key handling is there for scanners, which type a code
 * and end it with Enter.
 */
import { useRef, type KeyboardEvent, type Ref } from 'react';
import { Field, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { ITEM_BRANDS, ITEM_CATEGORIES, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { useSettings } from '#data/settings/settingsStore';
import { focusOn, useResponsiveLayout, Dropdown } from '#kit';
import { TAKES_NAME, TAKES_SCANS } from '#services/scanning';
import { CameraButton } from '#services/scanning/CameraButton';
import { boxChange } from '../parts/boxes';
import { BoxSize, boxCodeHint } from '../parts/BoxSize';
import { Generate } from '../parts/Generate';
import { newBarcode, newItemCode } from '../parts/newItem';
import { Picture } from '../parts/Picture';
import { ADD_BRAND, ADD_CATEGORY } from '../parts/quickAdds';
import { RecordPicker } from '../parts/RecordPicker';
import { UnitButton } from '../parts/UnitButton';
import { FormBox, problemAt, problemOf, type OpenForm } from './FormBox';
import { asksBoxSize, lacksBarcode, offersCodes } from './itemForm';

/**
 * The chosen entry is stored in the form exactly as it is spelt here, so renaming one also changes
 * what new items hold.
 */
const SYMBOLOGIES = ['code128', 'ean13', 'ean8', 'upca', 'code39', 'qrcode'];

const useStyles = makeStyles({
  // Most boxes take half of the form's width, as the prices beneath them do.
  grid: {
    display: 'grid',
    gridTemplateColumns: 'repeat(4, minmax(0, 1fr))',
    alignItems: 'start',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
  },
  gridOnPhone: { gridTemplateColumns: 'repeat(2, minmax(0, 1fr))' },
  twoColumns: { gridColumn: 'span 2' },
  picker: { minWidth: 0, gridTemplateColumns: 'minmax(0, 1fr)' },
  symbology: { minWidth: 0 },
});

const nameOf = ({ name }: { name: string }): string => name;

interface TopRowProps {
  of: OpenForm;
  /**
   * Only names the dialog that is wanted; the caller has to show it, as none is drawn here.
   */
  onOpen: (dialog: 'category' | 'brand' | 'unit') => void;
}

/** The item's name, category and brand. Enter goes from the name through the pickers, which it otherwise skips. */
export function TopRow({ of, onOpen }: TopRowProps) {
  const { form, change, settings } = of;
  const styles = useStyles();
  const isPhone = useResponsiveLayout().layout === 'phone';
  // The grid has four columns, or two on a phone. A picker therefore takes half of a wide row, and
  // on a phone a single column, which is again half.
  const pickerClass = mergeClasses(styles.picker, !isPhone && styles.twoColumns);
  // Without this right the pickers get no `add` entry, but existing categories and brands can
  // still be chosen.
  const mayAdd = usePermissions().can('items', 'add');
  // These refs carry the Enter path from name to category to brand to unit. A ref stays null while
  // its picker is not drawn, and the steps below depend on that.
  const category = useRef<HTMLButtonElement>(null);
  const brand = useRef<HTMLButtonElement>(null);
  const unit = useRef<HTMLButtonElement>(null);
  const isProduct = form.kind === 'product';
  const problem = problemOf(of, 'unitId');
  const categories = useFromBooks(() => [...ITEM_CATEGORIES], [], 'categories');
  const brands = useFromBooks(() => [...ITEM_BRANDS], [], 'brands');

  // Moves on from the name box. With neither category nor brand on show there is nowhere to go,
  // and Enter is left to whatever else handles it.
  const goToFirstPicker = (event: KeyboardEvent): void => {
    // The category is missing when its setting is off, and the brand when the item is not a
    // product, so the first one that exists is taken.
    const next = category.current ?? brand.current;
    // While an input method is composing, Enter confirms the composed text and must not leave the
    // box.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || !next) return;
    // Both calls are needed: the first stops the browser's own action on Enter, the second keeps
    // the key from handlers further up the form.
    event.preventDefault();
    event.stopPropagation();
    focusOn(next);
  };

  return (
    <div className={mergeClasses(styles.grid, isPhone && styles.gridOnPhone)}>
      <FormBox
        {...TAKES_NAME}
        of={of}
        field="name"
        label="Item Name"
        required
        placeholder="e.g. Premium Gizmo"
        className={styles.twoColumns}
        onKeyDown={goToFirstPicker}
      />
      {settings.itemCategory && (
        <Field label="Category" className={pickerClass}>
          <RecordPicker
            ref={category}
            rows={categories}
            nameOf={nameOf}
            id={form.categoryId}
            offersNone
            add={mayAdd ? { value: ADD_CATEGORY, label: '+ Add Category', open: () => onOpen('category') } : undefined}
            onPick={(categoryId) => change({ categoryId })}
            onEnter={isProduct ? () => focusOn(brand.current) : undefined}
          />
        </Field>
      )}
      {isProduct && (
        <>
          <Field label="Brand" className={pickerClass}>
            <RecordPicker
              ref={brand}
              rows={brands}
              nameOf={nameOf}
              id={form.brandId}
              offersNone
              add={mayAdd ? { value: ADD_BRAND, label: '+ Add Brand', open: () => onOpen('brand') } : undefined}
              onPick={(brandId) => change({ brandId })}
              onEnter={() => focusOn(unit.current)}
            />
          </Field>
          <UnitButton
            ref={unit}
            unitId={form.unitId}
            problem={problem?.message}
            isDoubt={problem?.isDoubt}
            onClick={() => onOpen('unit')}
          />
        </>
      )}
      {settings.image && <Picture image={form.image} onChange={(image) => change({ image })} />}
    </div>
  );
}

/** The codes that find a product. */
export function CodeRows({ of, itemCodeRef }: { of: OpenForm; itemCodeRef: Ref<HTMLInputElement> }) {
  const { form, change, settings } = of;
  const styles = useStyles();
  const { checks, taxIntegration } = useSettings();
  const isPhone = useResponsiveLayout().layout === 'phone';
  const hasPctCode = taxIntegration.integrationType === 'FBR';
  // The two short boxes at the end share a row, or the half of it that the others leave free.
  const isRowFree = !isPhone && settings.barcode === hasPctCode;
  // Counted with Additional Barcodes at two columns: item code, additional codes and just one of
  // barcode and PCT code fill 6 of 8 cells, so two short boxes fit in the last 2 at one column
  // each. With both or neither of the two, the rows are full at 8 or 4 cells, and each short box
  // can take two columns. Without `it_barcode` there is no Symbology box to share with, so two
  // columns are used then as well.
  const shortBox = isRowFree || !checks.it_barcode ? styles.twoColumns : undefined;
  // Decides on the size box and also on the width of Additional Barcodes, so both must use the
  // same answer.
  const asksSize = asksBoxSize(form);
  // Serves the button and also Enter in the barcode box, there only while the box is blank. The
  // Enter that ends a scan thus never replaces the code just scanned.
  const makeUpBarcode = (): void => change({ barcode: newBarcode() });
  /** A scanner ends each code with Enter, and the next code belongs here too. Enter behind a comma goes on. */
  const awaitNextCode = (event: KeyboardEvent): void => {
    // Trimmed first, so that the space after an added comma does not hide that comma from the test
    // below.
    const codes = form.additionalBarcodes.trim();
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || !codes || codes.endsWith(',')) return;
    event.preventDefault();
    event.stopPropagation();
    // Scanning 111 leaves "111, " and scanning 222 then leaves "111, 222, ". One more Enter finds
    // the comma at the end and is passed on, which is the way out of the box.
    change({ additionalBarcodes: `${codes}, ` });
  };
  return (
    <div className={mergeClasses(styles.grid, isPhone && styles.gridOnPhone)}>
      <FormBox
        of={of}
        field="itemCode"
        label="Item Code"
        className={styles.twoColumns}
        required
        placeholder="Required"
        onFocus={({ target }) => target.select()}
        ref={itemCodeRef}
        contentAfter={<Generate label="Auto-generate item code" onClick={() => change({ itemCode: newItemCode() })} />}
      />
      {settings.barcode && (
        <FormBox
          {...TAKES_SCANS}
          of={of}
          field="barcode"
          label="Barcode / SKU"
          className={styles.twoColumns}
          hint={
            lacksBarcode(form)
              ? undefined
              : boxCodeHint(form, (codes) => change(boxChange(form, codes)), form.opened?.barcode)
          }
          placeholder="Scan or type"
          // The next code replaces the one that is there, also where that is the item's own.
          onFocus={({ target }) => target.select()}
          contentAfter={
            <>
              <Generate label="Auto-generate barcode" onClick={makeUpBarcode} />
              {checks.it_barcode && <CameraButton size="small" onScan={(barcode) => change({ barcode })} />}
            </>
          }
          onKeyDown={({ key }) => key === 'Enter' && !form.barcode.trim() && makeUpBarcode()}
        />
      )}
      {hasPctCode && (
        <FormBox
          of={of}
          field="pctCode"
          label="PCT Code"
          className={styles.twoColumns}
          hint="Pakistan Customs Tariff Code — required by FBR e-invoicing"
          placeholder="Optional, max 8 digits"
          maxLength={8}
        />
      )}
      {offersCodes('additionalBarcodes', form, checks.it_barcode) && (
        <FormBox
          {...TAKES_SCANS}
          of={of}
          field="additionalBarcodes"
          label="Additional Barcodes"
          // The size of the box comes into the same row, so that nothing moves while its code is typed.
          className={asksSize ? shortBox : styles.twoColumns}
          placeholder="Extra scannable codes, comma-separated"
          onKeyDown={awaitNextCode}
          onPaste={(event) => {
            // A box of one line would glue the lines of a pasted list together.
            const text = event.clipboardData.getData('text');
            // Text of a single line is left to the browser's own paste.
            if (!/[\r\n]/.test(text)) return;
            event.preventDefault();
            // Since the browser's paste is cancelled, the selected part has to be replaced by
            // hand, and these offsets mark it.
            const { value, selectionStart, selectionEnd } = event.currentTarget;
            // Trimming comes first, or a line break at the end would become a stray comma.
            // "111\r\n222\n" becomes "111, 222", and a run of blank lines gives just one comma.
            const codes = text.trim().replace(/[\r\n]+/g, ', ');
            // Text before the selection, then the codes, then the text behind it: pasting that
            // list at the end of "9, " gives "9, 111, 222". With nothing selected both offsets are
            // equal and no text is lost.
            change({
              additionalBarcodes: value.slice(0, selectionStart ?? 0) + codes + value.slice(selectionEnd ?? 0),
            });
          }}
        />
      )}
      {offersCodes('boxBarcode', form, checks.it_barcode) && (
        <FormBox
          {...TAKES_SCANS}
          of={of}
          field="boxBarcode"
          label="Box / Carton Barcode"
          onType={(boxBarcode) => change(boxChange(form, { boxBarcode }))}
          className={shortBox}
          placeholder="Optional"
          onFocus={({ target }) => target.select()}
        />
      )}
      {asksSize && (
        <BoxSize
          unitId={form.unitId}
          size={form.packQty}
          onType={(text) => change({ packQty: text })}
          required={form.boxBarcode.trim() !== ''}
          problem={problemAt(of, 'packQty')}
          className={shortBox}
        />
      )}
      {checks.it_barcode && (
        <Field label="Symbology" className={shortBox}>
          <Dropdown
            className={styles.symbology}
            options={SYMBOLOGIES}
            value={form.barcodeSymbology}
            onChange={(barcodeSymbology) => change({ barcodeSymbology })}
          />
        </Field>
      )}
    </div>
  );
}
