import { SpinButton as FluentSpinButton, type SpinButtonProps } from '@fluentui/react-components';

interface CountProps extends SpinButtonProps {
  /** Called at each key, before the count is taken over. */
  onType?: (text: string) => void;
}

/** A small count that also goes up and down by one. As in a `DecimalBox`, the next number typed replaces it. */
export const SpinButton = ({ onType, ...count }: CountProps) => (
  <FluentSpinButton
    {...count}
    input={{
      onChange: ({ currentTarget }) => onType?.(currentTarget.value),
      onFocus: ({ target }) => target.select(),
    }}
  />
);
