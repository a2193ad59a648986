import { SpinButton as FluentSpinButton, type SpinButtonProps } from '@fluentui/react-components';
import { useSelectedOnEntry } from './figureBoxes';

interface CountProps extends SpinButtonProps {
  /** Called at each key, before the count is taken over. */
  onType?: (text: string) => void;
}

/** A small count that also goes up and down by one. As in a `DecimalBox`, the next number typed replaces it. */
export function SpinButton({ onType, ...count }: CountProps) {
  const selected = useSelectedOnEntry();
  return (
    <FluentSpinButton
      {...count}
      input={{ ...selected, onChange: ({ currentTarget }) => onType?.(currentTarget.value) }}
    />
  );
}
