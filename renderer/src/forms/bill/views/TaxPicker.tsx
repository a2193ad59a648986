import { makeStyles } from '@fluentui/react-components';
import { formatNum } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { useSettings } from '#data/settings/settingsStore';
import { Dropdown } from '#kit';
import { useBillEntry } from './useBill';

interface TaxPickerProps {
  taxId: string;
  /** The rate that a stored document was charged at. The shop may have deleted it since. */
  storedRate?: number;
  onChoose: (taxId: string) => void;
  /** The row that it is for. Without one, it is for the whole bill. */
  rowKey?: string;
  /** Called when one was chosen, to go on from there. */
  onTaken: () => void;
}

const ADD_TAX = '__add_tax__';

const useStyles = makeStyles({
  box: { width: '100%', minWidth: '120px' },
});

export const storedTaxLabel = (rate: number | undefined): string => (rate ? `Tax ${formatNum(rate)}%` : 'None');

/** Chooses one of the shop's tax rates, for the bill or for a row. */
export function TaxPicker({ taxId, storedRate, onChoose, rowKey, onTaken }: TaxPickerProps) {
  const styles = useStyles();
  const { taxRates } = useSettings();
  const { open } = useBillEntry();
  const mayAdd = usePermissions().can('settings', 'edit');
  const chosen = taxRates.find(({ id, rate }) => id === taxId && rate === (storedRate ?? rate));
  return (
    <Dropdown
      aria-label="Tax"
      isTight
      className={styles.box}
      add={
        mayAdd ? { value: ADD_TAX, label: '+ Add Tax', open: () => open({ taxAddRowKey: rowKey ?? null }) } : undefined
      }
      options={[{ value: 'none', label: 'None' }, ...taxRates.map(({ id, name }) => ({ value: id, label: name }))]}
      text={chosen?.name ?? storedTaxLabel(storedRate)}
      value={chosen?.id ?? (storedRate ? '' : 'none')}
      onChange={onChoose}
      onTaken={onTaken}
    />
  );
}
