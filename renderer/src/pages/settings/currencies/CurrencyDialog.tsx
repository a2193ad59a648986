/*
 * Edits one currency as text and turns it into a record only on submit. The parent gets a record
 * when it is valid; otherwise the fault stays in the form state and appears under the field it
 * names. Symbol and name are looked up from the chosen code.
 */
import { Field, Input } from '@fluentui/react-components';
import { DecimalBox, FormDialog, Dropdown, useFreshForm, type DialogState } from '#kit';
import { CURRENCY_CATALOG } from './catalog';
import { recordOf, type CurrencyFault, type CurrencyRecord } from './currencies';

interface CurrencyDialogProps extends DialogState {
  /** The currency that is edited; undefined for a new one. */
  initial: CurrencyRecord | undefined;
  /**
   * While live rates are on, the rate field is hidden and the typed rate is not used.
   */
  liveRateEnabled: boolean;
  onSave: (currency: CurrencyRecord) => void;
}

const CODES = CURRENCY_CATALOG.map(({ code, label }) => ({ value: code, label }));

export function CurrencyDialog({ initial, liveRateEnabled, onSave, ...frame }: CurrencyDialogProps) {
  // The rate is kept as text, so a half-typed number such as "278." survives. A new currency
  // starts with both fields empty.
  const [{ code, rate, fault }, change] = useFreshForm<{ code: string; rate: string; fault?: CurrencyFault }>(
    frame.open,
    () => ({ code: initial?.code ?? '', rate: String(initial?.exchangeRate ?? '') }),
  );
  const problemOf = (field: CurrencyFault['field']) => (fault?.field === field ? fault.error : undefined);
  // Undefined until a code is chosen, which leaves the symbol and name boxes empty and disabled.
  const entry = CURRENCY_CATALOG.find((each) => each.code === code);
  // Passing on the old id makes an edited record keep its identity; a new one gets an id from its
  // code and the time. The result tells the dialog whether the entry was accepted.
  const save = (): boolean => {
    const outcome = recordOf({ id: initial?.id, code, rate }, liveRateEnabled);
    if ('error' in outcome) change({ fault: outcome });
    else onSave(outcome);
    return !('error' in outcome);
  };
  const suggested = { readOnly: true, disabled: !entry, placeholder: 'Select a code first' };
  return (
    <FormDialog
      {...frame}
      title={initial ? 'Edit Currency' : 'Add New Currency'}
      primaryLabel="Save Details"
      maxWidth={420}
      entered={[code, rate]}
      onSubmit={save}
    >
      <Field label="Currency Code" required validationMessage={problemOf('code')}>
        <Dropdown
          placeholder="Select currency code"
          disabled={initial !== undefined}
          options={CODES}
          value={code}
          onChange={(value) => change({ code: value, fault: undefined })}
        />
      </Field>
      <Field label="Currency Symbol">
        <Input {...suggested} value={entry?.suggestedSymbol ?? ''} />
      </Field>
      <Field label="Currency Name">
        <Input {...suggested} value={entry?.suggestedName ?? ''} />
      </Field>
      {!liveRateEnabled && (
        <Field label="Exchange Rate" required validationMessage={problemOf('rate')}>
          <DecimalBox
            placeholder="e.g. 278.50"
            value={rate}
            onType={(text) => change({ rate: text, fault: undefined })}
          />
        </Field>
      )}
    </FormDialog>
  );
}
