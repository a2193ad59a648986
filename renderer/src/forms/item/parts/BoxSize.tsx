import { Field, Link, makeStyles } from '@fluentui/react-components';
import { getUnitShort, useFromBooks } from '#data/books';
import { DecimalBox } from '#kit';

interface BoxSizeProps {
  /** The unit that the item is counted in. */
  unitId: number | null;
  size: string;
  onType: (size: string) => void;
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
      <Field className={styles.field} label={`${unit} in the Box`} required={required} validationMessage={problem}>
        <DecimalBox value={size} placeholder="e.g. 12" onType={onType} />
      </Field>
    </div>
  );
}

/** The codes of a new item's form, in which a scanned one counts as that of a single piece until somebody says more. */
interface EnteredCodes {
  barcode: string;
  boxBarcode: string;
}

/** Beside the code of a new item: takes it for that of a box. */
export const boxCodeHint = (codes: EnteredCodes, onMove: (codes: EnteredCodes) => void) =>
  codes.barcode.trim() && !codes.boxBarcode.trim() ? (
    <Link as="button" type="button" onClick={() => onMove({ barcode: '', boxBarcode: codes.barcode.trim() })}>
      This code is on a box
    </Link>
  ) : undefined;
