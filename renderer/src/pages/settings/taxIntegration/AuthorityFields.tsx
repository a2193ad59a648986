/*
 * Shows the tax integration fields of one authority and passes each edit to its caller, without
 * any state of its own. Nearly every field goes through bind, which pairs a value from config with
 * a handler that calls change. TextField, SecretField and RateField take that pair by spreading
 * and fit it to their inputs.
 */
import { Field, Input, Switch } from '@fluentui/react-components';
import { DecimalBox, Dropdown } from '#kit';
import type { TaxAuthority, TaxIntegrationConfig } from '#shared/settings/settings';
import { SecretInput } from '../parts/SecretInput';
import { POSID_REQUIRED, lacksPosId, rateProblem } from './refusal';

const FBR_MODE_OPTIONS = [
  { value: 'sandbox', label: 'Sandbox' },
  { value: 'production', label: 'Production' },
] as const;

interface AuthorityFieldsProps {
  type: TaxAuthority;
  config: TaxIntegrationConfig;
  /**
   * A patch from here holds its group complete, not just the edited key, so a receiver that merges
   * only the top level loses none of the group's other values.
   */
  change: (patch: Partial<TaxIntegrationConfig>) => void;
}

/**
 * The parts of the config that are themselves objects. bind spreads the group it is given, so a
 * plain value does not belong here.
 */
type Group = 'posIds' | 'fbr' | 'pra' | 'srb';

/** The fields of the chosen authority. Those of the others keep their values. */
export function AuthorityFields({ type, config, change }: AuthorityFieldsProps) {
  // K depends on G, so a key that is not in the named group does not compile, and the handler
  // takes the type of that very field.
  const bind = <G extends Group, K extends keyof TaxIntegrationConfig[G]>(group: G, key: K) => ({
    value: config[group][key],
    // The new value has to follow the spread, or the old one would win. Typing 12 into the NTN of
    // SRB sends srb with its present values and ntn as '12'. The copy comes from the config of
    // this render, so two edits to one group need a render between them.
    onChange: (value: TaxIntegrationConfig[G][K]) => change({ [group]: { ...config[group], [key]: value } }),
  });
  // This switch and the percentage below belong to the fbr group but are shown for PRA as well, so
  // both authorities show the same two values. The NTN, in contrast, is kept for each.
  const ownRate = bind('fbr', 'useProductTaxRate');
  const percentage = bind('fbr', 'taxPercentage');
  return (
    <>
      <TextField
        label="POSID"
        required
        placeholder={`${type} POSID`}
        error={lacksPosId(config) ? POSID_REQUIRED : undefined}
        {...bind('posIds', type)}
      />
      {type !== 'SRB' && (
        <>
          <Field label="Tax Percentage (%)">
            <DecimalBox sign="%" value={percentage.value} onType={percentage.onChange} />
          </Field>
          <TextField label="NTN" {...bind(type === 'FBR' ? 'fbr' : 'pra', 'ntn')} />
          <Switch
            label="Use Product's Own Tax Rate"
            checked={ownRate.value}
            onChange={(_, { checked }) => ownRate.onChange(checked)}
          />
        </>
      )}
      {type === 'FBR' && (
        <>
          <Field label="FBR Mode">
            <Dropdown options={FBR_MODE_OPTIONS} {...bind('fbr', 'mode')} />
          </Field>
          <SecretField label="FBR Sandbox API Key" {...bind('fbr', 'sandboxApiKey')} />
          <SecretField label="Production API Key" {...bind('fbr', 'productionApiKey')} />
        </>
      )}
      {type === 'PRA' && <SecretField label="Production API Key" {...bind('pra', 'productionApiKey')} />}
      {type === 'SRB' && (
        <>
          <TextField label="POS User" {...bind('srb', 'posUser')} />
          <SecretField label="POS Password" {...bind('srb', 'posPass')} />
          <TextField label="NTN" {...bind('srb', 'ntn')} />
          <RateField label="Tax Rate — Card (%)" {...bind('srb', 'taxRateCard')} />
          <RateField label="Tax Rate — Cash (%)" {...bind('srb', 'taxRateCash')} />
        </>
      )}
    </>
  );
}

/**
 * What bind returns, with a label added. As value is a string, only text fields of the config fit;
 * the switch, whose value is a boolean, is wired by hand.
 */
interface Bound {
  label: string;
  value: string;
  onChange: (value: string) => void;
}

/**
 * onChange is taken out of the rest because Input calls its handler with an event and a data
 * object, while bind expects the text alone. The remaining properties reach Input as they are.
 */
function TextField({
  label,
  required,
  error,
  onChange,
  ...input
}: Bound & { required?: boolean; placeholder?: string; error?: string }) {
  return (
    <Field label={label} required={required} validationMessage={error}>
      <Input {...input} autoComplete="off" onChange={(_, { value }) => onChange(value)} />
    </Field>
  );
}

/**
 * Passes value and onChange on unchanged, as SecretInput accepts a handler that takes the text
 * itself.
 */
function SecretField({ label, ...input }: Bound) {
  return (
    <Field label={label}>
      <SecretInput {...input} />
    </Field>
  );
}

/** Keeps a typed minus, so that saving refuses it. If it were removed, -8 would be saved as 8. */
function RateField({ label, value, onChange }: Bound) {
  // The problem is worked out anew at each render, so the message follows the typing and does not
  // wait for a save.
  return (
    <Field label={label} validationMessage={rateProblem(value)}>
      <DecimalBox isSigned sign="%" value={value} onType={onChange} />
    </Field>
  );
}
