import type { Ref } from 'react';
import { makeStyles } from '@fluentui/react-components';
import { Dropdown } from '#kit';

const NONE = 'None';

interface RecordPickerProps<Row extends { id: number }> {
  rows: readonly Row[];
  nameOf: (row: Row) => string;
  id: number | null;
  onPick: (id: number | null) => void;
  /** The first line, which opens a form instead of choosing something. */
  add?: { value: string; label: string; open: () => void };
  offersNone?: boolean;
  disabled?: boolean;
  /** Where Enter goes on to, if not to the next field of the dialog. */
  onEnter?: () => void;
  ref?: Ref<HTMLButtonElement>;
}

const useStyles = makeStyles({
  picker: { width: '100%', minWidth: 0 },
});

/** One of the shop's categories, brands or units. It is held by its id: two of them may have one name. */
export function RecordPicker<Row extends { id: number }>(props: RecordPickerProps<Row>) {
  const { rows, nameOf, id, onPick, offersNone = false, onEnter, ...field } = props;
  const chosen = rows.find((row) => row.id === id);
  return (
    <Dropdown
      {...field}
      className={useStyles().picker}
      options={[...(offersNone ? [NONE] : []), ...rows.map((row) => ({ value: String(row.id), label: nameOf(row) }))]}
      text={chosen || (offersNone && id === null) ? undefined : ''}
      // Of a deleted one, "None" is another choice.
      value={String(id ?? NONE)}
      onChange={(picked) => onPick(picked === NONE ? null : Number(picked))}
      onTaken={onEnter}
    />
  );
}
