import { Field, Link, makeStyles } from '@fluentui/react-components';
import { getUnitShort, useFromBooks } from '#data/books';
import { DecimalBox } from '#kit';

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
        <DecimalBox value={size} placeholder="e.g. 12" onType={onType} />
      </Field>
    </div>
  );
}

/** The codes of an item's form, in which a scanned one counts as that of a single piece until somebody says more. */
interface EnteredCodes {
  barcode: string;
  boxBarcode: string;
}

/** Beside a code that was just entered: takes it for that of a box. `before` is the one that stood there. */
export function boxCodeHint(codes: EnteredCodes, onMove: (codes: EnteredCodes) => void, before = '') {
  const code = codes.barcode.trim();
  if (!code || code === before || codes.boxBarcode.trim()) return undefined;
  return (
    <Link as="button" type="button" onClick={() => onMove({ barcode: before, boxBarcode: code })}>
      This code is on a box
    </Link>
  );
}
