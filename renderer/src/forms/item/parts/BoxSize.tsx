import { Field, Link, makeStyles } from '@fluentui/react-components';
import { flushSync } from 'react-dom';
import { getUnitShort, useFromBooks } from '#data/books';
import { DecimalBox, focusOn } from '#kit';

interface BoxSizeProps {
  /** The unit that the item is counted in. */
  unitId: number | null;
  size: string;
  onType: (size: string) => void;
  /** A code stands for it. Where the item is counted in boxes itself, that may be the code of one of them. */
  required?: boolean;
  /** The sentence that says what is wrong with the size, if anything is. */
  problem?: string;
  className?: string;
}

/** The name of the box, by which the focus finds it. */
const SIZE = 'boxSize';

const useStyles = makeStyles({ field: { minWidth: 0, gridTemplateColumns: 'minmax(0, 1fr)' } });

/** Asks how many the box holds whose code an item has. */
export function BoxSize({ unitId, size, onType, required, problem, className }: BoxSizeProps) {
  const styles = useStyles();
  const unit = useFromBooks(() => getUnitShort(unitId), [unitId], 'units');
  return (
    <div className={className}>
      <Field
        className={styles.field}
        label={required ? `${unit} per Scan` : `${unit} in the Box`}
        required={required}
        validationMessage={problem}
      >
        <DecimalBox name={SIZE} value={size} placeholder="e.g. 12" onType={onType} />
      </Field>
    </div>
  );
}

/** The codes of an item's form, in which a scanned one counts as that of a single piece until somebody says more. */
interface EnteredCodes {
  barcode: string;
  boxBarcode: string;
}

/**
 * Beside a code that was just entered: takes it for that of a box, and asks for its size. `before` is the one that stood
 * there.
 */
export function boxCodeHint(codes: EnteredCodes, onMove: (codes: EnteredCodes) => void, before = '') {
  const code = codes.barcode.trim();
  if (!code || code === before || codes.boxBarcode.trim()) return undefined;
  const move = (form: Element | null): void => {
    // At once, as the link goes, and the keyboard with it.
    flushSync(() => onMove({ barcode: before, boxBarcode: code }));
    focusOn(form?.querySelector<HTMLElement>(`[name=${SIZE}]`));
  };
  return (
    <Link as="button" type="button" onClick={({ currentTarget }) => move(currentTarget.closest('[role=dialog]'))}>
      This code is on a box
    </Link>
  );
}
