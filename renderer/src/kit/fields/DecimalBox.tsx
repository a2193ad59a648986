import type { KeyboardEvent, Ref } from 'react';
import { Input, makeStyles, mergeClasses, type InputProps } from '@fluentui/react-components';

interface DecimalBoxProps extends Pick<InputProps, 'root' | 'contentBefore' | 'contentAfter' | 'aria-invalid'> {
  value: string;
  onType: (text: string) => void;
  /** Enter, when the box is the last one of its kind. */
  onEnter?: () => void;
  'aria-label': string;
  placeholder?: string;
  disabled?: boolean;
  /** Large, unless it says otherwise. */
  size?: 'medium' | 'large';
  className?: string;
  inputRef?: Ref<HTMLInputElement>;
}

const useStyles = makeStyles({
  box: { width: '100%', minWidth: 0 },
  input: { textAlign: 'end', fontVariantNumeric: 'tabular-nums' },
});

/**
 * A box for an amount. Whoever keeps its value also cleans the typed text. It isn't a browser's number box, because
 * that hides what it can't read and changes its value under the mouse wheel.
 */
export function DecimalBox({
  value,
  onType,
  onEnter,
  className,
  inputRef,
  placeholder = '0',
  ...field
}: DecimalBoxProps) {
  const styles = useStyles();
  const press = (event: KeyboardEvent): void => {
    if (event.key !== 'Enter' || !onEnter) return;
    event.preventDefault();
    onEnter();
  };
  return (
    <Input
      size="large"
      {...field}
      inputMode="decimal"
      autoComplete="off"
      className={mergeClasses(styles.box, className)}
      // Figures are read from left to right in every language, and units stand under units.
      input={{ className: styles.input, dir: 'ltr' }}
      ref={inputRef}
      value={value}
      placeholder={placeholder}
      onChange={(_, data) => onType(data.value)}
      // The next number typed replaces the one that is there.
      onFocus={(event) => event.target.select()}
      onKeyDown={press}
    />
  );
}
