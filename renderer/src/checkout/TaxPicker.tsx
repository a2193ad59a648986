/*
 * Offers the tax rates from the settings store in a dropdown that keeps no choice of its own: a
 * pick goes to the parent through a callback, and the selection moves when the parent passes a new
 * taxId.
 */
import { Dropdown, Option, makeStyles, tokens } from '@fluentui/react-components';
import { useSettings } from '../settings/settingsStore';
import { ADD_TAX } from './core';

interface TaxPickerProps {
  taxId: string;
  /**
   * Gets 'none' when None is picked and the rate's id for a rate; picking the Add Tax entry calls
   * onAdd and leaves the choice as it is.
   */
  onChoose: (taxId: string) => void;
  onAdd: () => void;
}

const useStyles = makeStyles({
  box: { width: '100%', minWidth: '120px' },
  add: { color: tokens.colorBrandForeground1, fontWeight: tokens.fontWeightSemibold },
});

/** Chooses one of the shop's tax rates, for the bill or for a row. */
export function TaxPicker({ taxId, onChoose, onAdd }: TaxPickerProps) {
  const styles = useStyles();
  const { taxRates } = useSettings();
  return (
    <Dropdown
      aria-label="Tax"
      size="large"
      className={styles.box}
      value={taxRates.find(({ id }) => id === taxId)?.name ?? 'None'}
      selectedOptions={[taxId || 'none']}
      onOptionSelect={(_, { optionValue }) => (optionValue === ADD_TAX ? onAdd() : onChoose(optionValue ?? 'none'))}
    >
      <Option value={ADD_TAX} className={styles.add}>
        + Add Tax
      </Option>
      <Option value="none">None</Option>
      {taxRates.map(({ id, name }) => (
        <Option key={id} value={id}>
          {name}
        </Option>
      ))}
    </Dropdown>
  );
}
