import type { KeyboardEvent, Ref } from 'react';
import { Option, makeStyles } from '@fluentui/react-components';
import { AddOption, Dropdown, ShownChoice } from '#kit';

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
  /** Where Enter goes on to. Without it Enter opens the list. */
  onEnter?: () => void;
  ref?: Ref<HTMLButtonElement>;
}

const useStyles = makeStyles({
  picker: { width: '100%', minWidth: 0 },
});

/** One of the shop's categories, brands or units. It is held by its id: two of them may have one name. */
export function RecordPicker<Row extends { id: number }>(props: RecordPickerProps<Row>) {
  const { rows, nameOf, id, onPick, add, offersNone = false, onEnter, ...field } = props;
  const styles = useStyles();
  const chosen = rows.find((row) => row.id === id);
  const shown = chosen ? nameOf(chosen) : offersNone ? NONE : '';

  const goOnWhileClosed = (event: KeyboardEvent<HTMLElement>): void => {
    if (event.key !== 'Enter' || !onEnter || event.currentTarget.ariaExpanded === 'true') return;
    event.preventDefault();
    event.stopPropagation();
    onEnter();
  };

  return (
    <Dropdown
      {...field}
      className={styles.picker}
      button={<ShownChoice>{shown}</ShownChoice>}
      value={shown}
      selectedOptions={[String(chosen?.id ?? NONE)]}
      onTaken={onEnter}
      onKeyDownCapture={goOnWhileClosed}
      onOptionSelect={(event, { optionValue }) => {
        if (add && optionValue === add.value) {
          // Tab picks the entry that is highlighted. It only leaves the field, though, and must not open a form.
          if (!('key' in event && event.key === 'Tab')) add.open();
          return;
        }
        onPick(optionValue === NONE ? null : Number(optionValue));
      }}
    >
      {add && <AddOption value={add.value}>{add.label}</AddOption>}
      {offersNone && <Option value={NONE}>{NONE}</Option>}
      {rows.map((row) => (
        <Option key={row.id} value={String(row.id)}>
          {nameOf(row)}
        </Option>
      ))}
    </Dropdown>
  );
}
