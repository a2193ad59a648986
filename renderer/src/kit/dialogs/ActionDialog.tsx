/*
 * Builds a form dialog from a list of field descriptions, checks the input and hands the values to
 * the caller's action. What the user typed is kept apart from the start values, and both are laid
 * over each other at each drawing. A change runs from a control through `FormField` to `change`,
 * which stores it and thins out the errors. `submit` checks all fields and calls `onSubmit` only
 * if none is wrong. `FormDialog` draws the frame around it and runs the submit.
 */
import { useMemo } from 'react';
import { Field, Input, Textarea, ToggleButton, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { ChoiceBox, optOf } from '../fields/ChoiceBox';
import { DateBox } from '../fields/DateBox';
import { DecimalBox } from '../fields/DecimalBox';
import { Dropdown } from '../fields/Dropdown';
import { checkFields, readValues, startValues, type ActionDialogField, type FieldValues } from './actionFields';
import { FormDialog, type FormDialogProps } from './FormDialog';
import type { ActionOutcome } from './runAction';
import { useFreshForm } from './useFreshForm';
import { afterSign } from '../theme/figures';
import { windowUpTo } from '../window/layout';

export interface ActionDialogProps extends Omit<FormDialogProps, 'entered' | 'onSubmit' | 'success' | 'children'> {
  /** The fields in order. They may change while the dialog is open: what was typed stays, and all else follows. */
  fields?: readonly ActionDialogField[];
  /**
   * The title and message of the success pane. Neither is used with `noSuccess`.
   */
  successTitle?: string;
  successMessage?: string;
  /** Not all was done, so the pane shows no tick. */
  isPartial?: boolean;
  /** Closes at once after a success, without the success pane. */
  noSuccess?: boolean;
  /**
   * Gets every value as typed, and dates as DD/MM/YYYY, once the fields are in order, and when each was last typed. Awaited;
   * throw to keep the dialog open with the reason.
   */
  onSubmit?: (values: FieldValues, typedAt?: TypingTimes) => ActionOutcome | Promise<ActionOutcome>;
}

const useStyles = makeStyles({
  grid: {
    display: 'grid',
    gridTemplateColumns: 'repeat(2, minmax(0, 1fr))',
    gap: tokens.spacingHorizontalM,
    alignItems: 'start',
    [windowUpTo(600)]: { gridTemplateColumns: 'minmax(0, 1fr)' },
  },
  wholeRow: { gridColumn: '1 / -1' },
  control: { width: '100%', minWidth: 0 },
  chips: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalS },
  readonly: {
    gridColumn: '1 / -1',
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: tokens.spacingHorizontalM,
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    borderRadius: tokens.borderRadiusMedium,
    backgroundColor: tokens.colorNeutralBackground3,
  },
  readonlyLabel: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
  readonlyValue: { fontWeight: tokens.fontWeightSemibold, textAlign: 'right', overflowWrap: 'anywhere' },
});

/**
 * Field key to the time of its last change, in milliseconds as `Date.now()` gives them. A field
 * that was never changed has no entry.
 */
type TypingTimes = Readonly<Record<string, number>>;

/**
 * One shared array, so that the default is the same object at each drawing. A literal among the
 * parameters would be a new one each time.
 */
const NO_FIELDS: readonly ActionDialogField[] = [];

/** A dialog of fields, or of none for a confirmation. It closes once they are right and the action went well. */
export function ActionDialog({
  fields = NO_FIELDS,
  successTitle = 'Done',
  successMessage,
  isPartial,
  noSuccess = false,
  onSubmit,
  open,
  ...frame
}: ActionDialogProps) {
  const styles = useStyles();
  // Holds only what was changed since the dialog opened, not the start values. That is why start
  // values can still change under an open dialog without overwriting any input.
  const [typed, setTyped] = useFreshForm(open, (): FieldValues => ({}));
  const untouched = startValues(fields);
  // Typed values win. With start values `{ qty: '1', note: '' }` and `{ qty: '2' }` typed, this
  // gives `{ qty: '2', note: '' }`. If the start of `note` changes later, it shows at once.
  const values = { ...untouched, ...typed };
  const [{ errors, typedAt }, tell] = useFreshForm(open, () => ({
    errors: {} as Record<string, string>,
    typedAt: {} as TypingTimes,
  }));

  const change = ({ key, implies }: ActionDialogField, value: string): void => {
    // A field may set others along with itself through `implies`. These come last, so they would
    // win over the typed value if they named the same key. Only the changed keys go to `setTyped`,
    // which has to merge them into the earlier ones.
    const said = { [key]: value, ...implies };
    setTyped(said);
    // Correcting one value may also make another one valid.
    const stillWrong = checkFields(fields, { ...values, ...said });
    // Only errors already on show can stay, so typing never brings up a new one; that waits for
    // the next submit. Say `from` and `to` are both marked and `from` is changed: its own error
    // goes in any case, and that of `to` goes if the check now passes it.
    const others = Object.entries(errors).filter(([other]) => other !== key && stillWrong[other]);
    // Only the field that was typed in gets a time, not those that it implies.
    tell({ errors: Object.fromEntries(others), typedAt: { ...typedAt, [key]: Date.now() } });
  };

  const submit = async (): Promise<ActionOutcome> => {
    // Checks all fields, not just the changed ones, so a required field that nobody touched is
    // found too. The result replaces the errors on show, and an empty one clears them.
    const found = checkFields(fields, values);
    tell({ errors: found });
    // `false` reports that nothing was done, and `onSubmit` isn't called. Otherwise its outcome,
    // or a promise of it, is passed on as it is; a failure of the action isn't caught here.
    return Object.keys(found).length > 0 ? false : onSubmit?.(readValues(fields, values), typedAt);
  };

  // `entered` lists the values that differ from their start. Typing a value and then restoring the
  // old one leaves nothing entered, even though the key stays in `typed`.
  return (
    <FormDialog
      {...frame}
      open={open}
      entered={Object.entries(typed).filter(([key, value]) => value !== untouched[key])}
      success={noSuccess ? undefined : { title: successTitle, message: successMessage, isPartial }}
      onSubmit={submit}
    >
      {fields.length > 0 && (
        <div className={styles.grid}>
          {fields.map((field) => (
            <FormField
              key={field.key}
              field={field}
              value={values[field.key] ?? ''}
              error={errors[field.key]}
              hint={typeof field.hint === 'function' ? field.hint(values) : field.hint}
              onChange={(value) => change(field, value)}
            />
          ))}
        </div>
      )}
    </FormDialog>
  );
}

interface ControlProps {
  field: ActionDialogField;
  value: string;
  onChange: (value: string) => void;
}

type FormFieldProps = ControlProps & Record<'error' | 'hint', string | undefined>;

/**
 * `props` stays together as field, value and callback, to be passed on whole to the control. A
 * read-only field ends early as a plain line: it has no control, and its error and hint aren't
 * shown.
 */
function FormField({ error, hint, ...props }: FormFieldProps) {
  const { label, type, value, required, span } = props.field;
  const styles = useStyles();
  if (type === 'readonly') {
    return (
      <div className={styles.readonly}>
        <span className={styles.readonlyLabel}>{label}</span>
        <span className={styles.readonlyValue}>{value}</span>
      </div>
    );
  }
  // An error takes the place of the hint. Long texts and chips fill both columns, as does any
  // field with `span` 2. `Field` adds its id and aria attributes to a child element by itself, but
  // chips take them through a function, since they belong on the group around the buttons.
  return (
    <Field
      label={label}
      required={required}
      hint={error ? undefined : hint}
      validationMessage={error}
      validationState={error ? 'error' : 'none'}
      className={mergeClasses(
        styles.control,
        (span === 2 || ['textarea', 'message', 'chips'].includes(type ?? '')) && styles.wholeRow,
      )}
    >
      {type === 'chips' ? (fieldProps) => <Chips {...props} group={fieldProps} /> : <Control {...props} />}
    </Field>
  );
}

/**
 * `fieldProps` catches what `Field` adds to this element, beyond the declared props. It has to be
 * spread onto the inner control, or the label and the error message wouldn't be tied to it.
 */
function Control({ field, value, onChange, ...fieldProps }: ControlProps) {
  const { type, placeholder, disabled, noNegative, maxLength, rows = 3, prefix } = field;
  const styles = useStyles();
  switch (type) {
    case 'textarea':
    case 'message':
      return (
        <Textarea
          {...fieldProps}
          aria-multiline={type === 'message' || undefined}
          className={styles.control}
          value={value}
          rows={rows}
          maxLength={maxLength}
          placeholder={placeholder}
          resize="vertical"
          onChange={(_, data) => onChange(data.value)}
        />
      );
    case 'select':
      return <Select field={field} value={value} onChange={onChange} />;
    case 'date':
      return (
        <DateBox
          {...fieldProps}
          className={styles.control}
          value={value}
          dayOfMonth={field.dayOfMonth}
          onType={onChange}
        />
      );
    case 'number':
      return (
        <DecimalBox
          {...fieldProps}
          {...{ value, maxLength, placeholder, disabled }}
          {...afterSign(prefix)}
          isSigned={!noNegative}
          sign={field.sign}
          onType={onChange}
        />
      );
    // Fields without a type end here as well, as a line of text.
    default:
      return (
        <Input
          autoComplete="off"
          {...fieldProps}
          {...{ value, maxLength, placeholder, disabled }}
          {...afterSign(prefix)}
          className={styles.control}
          onChange={(_, data) => onChange(data.value)}
        />
      );
  }
}

/** More than a drop-down list shows at a glance. */
const MANY_OPTIONS = 10;

function Select({ field: { options, placeholder }, value, onChange }: ControlProps) {
  const styles = useStyles();
  // Keeps the same choices for as long as the caller passes the same `options` array. No options
  // give an empty list.
  const choices = useMemo(() => options?.map(optOf) ?? [], [options]);
  // Ten choices still get the plain drop-down list; the eleventh brings the `ChoiceBox`.
  if (choices.length > MANY_OPTIONS) {
    return <ChoiceBox choices={choices} placeholder={placeholder} value={value} onChange={onChange} />;
  }
  return (
    <Dropdown
      className={styles.control}
      options={choices}
      placeholder={placeholder}
      value={value}
      onChange={onChange}
    />
  );
}

/**
 * One choice out of several, shown as round buttons. A press on the chosen one reports the same
 * value again, so a choice can be changed but not taken back here.
 */
function Chips({ field, value, onChange, group }: ControlProps & { group: object }) {
  const styles = useStyles();
  return (
    <div role="group" {...group} className={styles.chips}>
      {(field.options ?? []).map(optOf).map((choice) => (
        <ToggleButton
          key={choice.value}
          size="small"
          shape="circular"
          appearance={choice.value === value ? 'primary' : 'outline'}
          checked={choice.value === value}
          onClick={() => onChange(choice.value)}
        >
          {choice.label}
        </ToggleButton>
      ))}
    </div>
  );
}
