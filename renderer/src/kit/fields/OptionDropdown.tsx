/*
 * Draws a controlled drop-down from a fixed list of texts. Each option is first brought to a value
 * and a label, and that one list serves the lines, the text on the button and the lookup of what
 * was selected. The caller holds the value, so a selection shows only once `onChange` has led to a
 * new `value`.
 */
import { Option, makeStyles, mergeClasses, type DropdownProps } from '@fluentui/react-components';
import { optOf } from './ChoiceBox';
import { Dropdown } from './Dropdown';
import { ShownChoice } from './ShownChoice';

type Looks = Pick<DropdownProps, 'aria-label' | 'className' | 'disabled' | 'placeholder' | 'size'>;

interface OptionDropdownProps<Value extends string> extends Looks {
  /** A text that is both stored and shown, or the two apart. */
  options: readonly (Value | { value: Value; label: string })[];
  value: string;
  onChange: (value: Value) => void;
}

const useStyles = makeStyles({
  dropdown: { minWidth: '120px' },
});

/** A drop-down for one choice from a fixed list. */
export function OptionDropdown<Value extends string>({
  options,
  value,
  onChange,
  className,
  ...looks
}: OptionDropdownProps<Value>) {
  const styles = useStyles();
  const choices = options.map((option) => optOf(option));
  const find = (wanted?: string) => choices.find((choice) => choice.value === wanted);
  // A value that is in no option is shown as it stands. An empty text gives way to the placeholder
  // on the button.
  const shown = find(value)?.label ?? value;
  return (
    <Dropdown
      {...looks}
      button={<ShownChoice>{shown || looks.placeholder}</ShownChoice>}
      className={mergeClasses(styles.dropdown, className)}
      value={shown}
      selectedOptions={[value]}
      onOptionSelect={(_, { optionValue }) => {
        // Fluent UI answers with a plain string or undefined. The lookup turns it back into a
        // `Value`, and without a match nothing is reported.
        const chosen = find(optionValue);
        if (chosen) onChange(chosen.value);
      }}
    >
      {choices.map((choice) => (
        <Option key={choice.value} value={choice.value}>
          {choice.label}
        </Option>
      ))}
    </Dropdown>
  );
}
