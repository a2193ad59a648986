import { useRef, useState, type KeyboardEvent } from 'react';
import { Button, Field, Input, makeStyles, mergeClasses, type InputProps } from '@fluentui/react-components';
import { CalendarMonthRegular } from '@fluentui/react-icons';
import { useSelectedOnEntry } from './figureBoxes';
import { dbDateToDisplay, displayDateToDb, readTypedDate, type DayOfMonth } from '#shared/rules/dates';

interface DateBoxProps extends Omit<InputProps, 'value' | 'onChange' | 'type' | 'contentAfter'> {
  /** The text as it was typed, which may name no day. `readTypedDate` reads it. */
  value: string;
  onType: (text: string) => void;
  /** The day that a typed month stands for, where one may be typed. */
  dayOfMonth?: DayOfMonth;
}

const useStyles = makeStyles({
  // In a narrow column the box gets smaller, instead of reaching into the next one.
  box: { minWidth: 0 },
  calendar: { width: 0, padding: 0, border: 'none', opacity: 0 },
});

/**
 * A date to type or to choose from a calendar. Each key counts at once, so a form can be saved from within the box. What
 * was typed stays there, even if it can't be read. Whoever keeps the text tells what is wrong with it.
 */
export function DateBox({ value, onType, dayOfMonth, onFocus, onBlur, className, ...field }: DateBoxProps) {
  const styles = useStyles();
  const selected = useSelectedOnEntry();
  const [isTyping, setTyping] = useState(false);
  const calendar = useRef<HTMLInputElement>(null);
  const day = readTypedDate(value, dayOfMonth);
  const openCalendar = (): void => calendar.current?.showPicker();
  const press = (event: KeyboardEvent<HTMLInputElement>): void => {
    selected.onKeyDown(event);
    if (event.key !== 'ArrowDown') return;
    event.preventDefault();
    openCalendar();
  };
  return (
    <Input
      placeholder="dd/mm/yyyy"
      autoComplete="off"
      {...field}
      className={mergeClasses(styles.box, className)}
      // Once the box is left, it shows how its text was read, and does so until another one is typed.
      value={isTyping ? value : (day ?? value)}
      onChange={(_, data) => {
        setTyping(true);
        onType(data.value);
      }}
      onFocus={(event) => {
        selected.onFocus(event);
        onFocus?.(event);
      }}
      onMouseDown={selected.onMouseDown}
      onBlur={(event) => {
        selected.onBlur();
        setTyping(false);
        onBlur?.(event);
      }}
      onKeyDown={press}
      contentAfter={
        <>
          {/* The browser's own date box would ask for the month first on many computers. Only its calendar shows. */}
          <input
            ref={calendar}
            type="date"
            tabIndex={-1}
            aria-hidden
            className={styles.calendar}
            value={displayDateToDb(day)}
            onChange={({ target }) => onType(dbDateToDisplay(target.value))}
          />
          <Button
            appearance="transparent"
            size="small"
            // The arrow key down opens the calendar too, so the next Tab leads to the next field.
            tabIndex={-1}
            icon={<CalendarMonthRegular />}
            aria-label="Calendar"
            disabled={field.disabled}
            onClick={openCalendar}
          />
        </>
      }
    />
  );
}

/**
 * The same with its label. It says when its text can't be read: not of a date that is still being typed, but once the box
 * was left, and from then on until the date is put right.
 */
export function DateField({ label, value, onType }: Pick<DateBoxProps, 'value' | 'onType'> & { label: string }) {
  const [isBegun, setBegun] = useState(false);
  const problem = dateProblem(label, value);
  const type = (text: string): void => {
    if (!problem) setBegun(true);
    onType(text);
  };
  return (
    <Field label={label} validationMessage={isBegun ? undefined : problem}>
      <DateBox value={value} onType={type} onBlur={() => setBegun(false)} />
    </Field>
  );
}

/** What to tell about a text that names no day. An empty one is fine. */
export const dateProblem = (label: string, text: string, dayOfMonth?: DayOfMonth): string | undefined =>
  text.trim() && !readTypedDate(text, dayOfMonth) ? `${label} must be a valid date (dd/mm/yyyy)` : undefined;
