import { Option, makeStyles, tokens } from '@fluentui/react-components';
import { useSettings } from '#data/settings/settingsStore';
import { formatNum } from '#data/books';
import { AddOption, Dropdown, ShownChoice } from '#kit';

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
  button: { columnGap: 0, paddingInlineStart: tokens.spacingHorizontalS, paddingInlineEnd: tokens.spacingHorizontalXS },
});

export const storedTaxLabel = (rate: number | undefined): string => (rate ? `Tax ${formatNum(rate)}%` : 'None');

/** Chooses one of the shop's tax rates, for the bill or for a row. */
export function TaxPicker({ taxId, storedRate, onChoose, onAdd, onTaken }: TaxPickerProps) {
  const styles = useStyles();
  const { taxRates } = useSettings();
  const chosen = taxRates.find(({ id, rate }) => id === taxId && rate === (storedRate ?? rate));
  const name = chosen?.name ?? storedTaxLabel(storedRate);
  return (
    <Dropdown
      aria-label="Tax"
      onTaken={onTaken}
      className={styles.box}
      button={{ className: styles.button, children: <ShownChoice>{name}</ShownChoice> }}
      value={name}
      selectedOptions={chosen ? [chosen.id] : storedRate ? [] : ['none']}
      onOptionSelect={(_, { optionValue }) => (optionValue === ADD_TAX ? onAdd?.() : onChoose(optionValue ?? 'none'))}
    >
      {onAdd && <AddOption value={ADD_TAX}>+ Add Tax</AddOption>}
      <Option value="none">None</Option>
      {taxRates.map(({ id, name }) => (
        <Option key={id} value={id}>
          {name}
        </Option>
      ))}
    </Dropdown>
  );
}
