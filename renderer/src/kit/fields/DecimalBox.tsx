import { useLayoutEffect, useRef, useState, type KeyboardEvent, type Ref } from 'react';
import {
  Input,
  makeStyles,
  mergeClasses,
  tokens,
  typographyStyles,
  useFieldContext_unstable as useField,
  useMergedRefs,
  type InputProps,
} from '@fluentui/react-components';
import { figureProblem, typedFigure } from '#shared/rules/typedFigures';
import { useSelectedOnEntry } from './figureBoxes';

export interface DecimalBoxProps extends Omit<InputProps, 'value' | 'onChange' | 'type' | 'inputMode' | 'ref'> {
  value: string;
  /** Gets the text as it was typed. `figureProblem` tells whether it is a figure. */
  onType: (text: string) => void;
  /** Enter, when the box is the last one of its kind. */
  onEnter?: () => void;
  /** The figure may be below zero. */
  isSigned?: boolean;
  /** What the figure counts. It may be typed after it, as in 5% or 3*. */
  sign?: '%' | '×';
  /** Why a text can't be meant, where that isn't any figure. */
  problemOf?: (text: string) => string | undefined;
  inputRef?: Ref<HTMLInputElement>;
}

const useStyles = makeStyles({
  box: { width: '100%', minWidth: 0 },
  figure: { fontVariantNumeric: 'tabular-nums' },
  inColumn: { textAlign: 'end' },
  problem: {
    color: tokens.colorStatusDangerForeground1,
    ...typographyStyles.caption1,
  },
});

/** The one box for figures. A browser's number box hides what it can't read, and changes under the mouse wheel. */
export function DecimalBox({
  value,
  onType,
  onEnter,
  isSigned,
  sign,
  problemOf = (text) => figureProblem(text, isSigned),
  className,
  inputRef,
  placeholder = '0',
  ...field
}: DecimalBoxProps) {
  const styles = useStyles();
  const selected = useSelectedOnEntry();
  const isInForm = useField() !== undefined;
  // "1,5" is wrong, but may be on its way to 1,500. A sign shows until then, too: "3*5" isn't 35.
  const [typed, setTyped] = useState<string>();
  const isTyping = typed !== undefined;
  const box = useRef<HTMLInputElement>(null);
  // A choice that is taken as the box gets the cursor may bring another total into it, and no browser selects that.
  useLayoutEffect(() => {
    if (!isTyping && box.current === document.activeElement) box.current?.select();
  }, [value, isTyping]);
  const problem = isTyping ? undefined : problemOf(value);
  const press = (event: KeyboardEvent<HTMLInputElement>): void => {
    selected.onKeyDown(event);
    field.onKeyDown?.(event);
    if (event.key !== 'Enter' || !onEnter) return;
    event.preventDefault();
    onEnter();
  };
  return (
    <>
      <Input
        autoComplete="off"
        {...field}
        aria-invalid={field['aria-invalid'] ?? (problem ? true : undefined)}
        inputMode="decimal"
        data-signed={isSigned}
        data-sign={sign}
        className={mergeClasses(styles.box, className)}
        // Figures are read from left to right in every language, and units stand under units.
        input={{ className: mergeClasses(styles.figure, !isInForm && styles.inColumn), dir: 'ltr' }}
        ref={useMergedRefs(box, inputRef)}
        value={isTyping && typedFigure(typed, sign) === value ? typed : value}
        placeholder={placeholder}
        // React calls `onChange` only for another text. Whoever types the figure that stands there means it, too.
        onInput={({ currentTarget, nativeEvent }) => {
          const text = typedFigure(currentTarget.value);
          // Nobody is typing when the page takes out what a scanner left there.
          setTyped(nativeEvent.isTrusted ? text : undefined);
          onType(typedFigure(text, sign));
        }}
        onFocus={(event) => {
          selected.onFocus(event);
          field.onFocus?.(event);
        }}
        onMouseDown={selected.onMouseDown}
        onBlur={(event) => {
          selected.onBlur();
          setTyped(undefined);
          field.onBlur?.(event);
        }}
        onInvalid={() => setTyped(undefined)}
        onKeyDown={press}
      />
      {problem && isInForm && (
        <span role="alert" className={styles.problem}>
          {problem}
        </span>
      )}
    </>
  );
}
