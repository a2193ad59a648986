import { makeStyles } from '@fluentui/react-components';
import { useSettings } from '#data/settings/settingsStore';
import { formatNum } from '#data/books';
import { Dropdown } from '#kit';

interface TaxPickerProps {
  taxId: string;
  /** The rate that a stored document was charged at. The shop may have deleted it since. */
  storedRate?: number;
  onChoose: (taxId: string) => void;
  /** Absent if the user may not change the shop's settings. */
  onAdd?: () => void;
  /** Called when one was chosen, to go on from there. */
  onTaken: () => void;
}

const ADD_TAX = '__add_tax__';

const useStyles = makeStyles({
  box: { width: '100%', minWidth: '120px' },
});

export const storedTaxLabel = (rate: number | undefined): string => (rate ? `Tax ${formatNum(rate)}%` : 'None');

/** Chooses one of the shop's tax rates, for the bill or for a row. */
export function TaxPicker({ taxId, storedRate, onChoose, onAdd, onTaken }: TaxPickerProps) {
  const styles = useStyles();
  const { taxRates } = useSettings();
  const chosen = taxRates.find(({ id, rate }) => id === taxId && rate === (storedRate ?? rate));
  return (
    <Dropdown
      aria-label="Tax"
      isTight
      className={styles.box}
      add={onAdd && { value: ADD_TAX, label: '+ Add Tax', open: onAdd }}
      options={[{ value: 'none', label: 'None' }, ...taxRates.map(({ id, name }) => ({ value: id, label: name }))]}
      text={chosen?.name ?? storedTaxLabel(storedRate)}
      value={chosen?.id ?? (storedRate ? '' : 'none')}
      onChange={onChoose}
      onTaken={onTaken}
    />
  );
}
