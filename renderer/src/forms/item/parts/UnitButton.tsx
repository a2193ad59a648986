import type { Ref } from 'react';
import { Button, Field } from '@fluentui/react-components';
import { getUnitShort, useFromBooks } from '#data/books';
import { DOUBTFUL } from '#kit';

interface UnitButtonProps {
  unitId: number | null;
  /** The sentence that says what is wrong with the choice, if anything is. */
  problem?: string;
  /** It isn't wrong, but has to be confirmed. */
  isDoubt?: boolean;
  onClick: () => void;
  ref?: Ref<HTMLButtonElement>;
}

/** Shows the unit that an item is counted in, and opens the choice of another one. */
export function UnitButton({ unitId, problem, isDoubt, onClick, ref }: UnitButtonProps) {
  const unitName = useFromBooks(() => getUnitShort(unitId), [unitId], 'units');
  return (
    <Field label="Unit" required validationState={isDoubt ? 'warning' : undefined} validationMessage={problem}>
      {({ id, 'aria-labelledby': label, 'aria-describedby': description, 'aria-invalid': invalid }) => (
        <Button
          ref={ref}
          id={id}
          aria-labelledby={unitName ? `${label} ${id}` : id}
          aria-describedby={description}
          aria-invalid={invalid}
          {...(isDoubt && DOUBTFUL)}
          onClick={onClick}
        >
          {unitName || 'Select Unit'}
        </Button>
      )}
    </Field>
  );
}
