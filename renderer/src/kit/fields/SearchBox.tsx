import { Input, type InputProps } from '@fluentui/react-components';
import { SearchRegular } from '@fluentui/react-icons';
import { useSelectedOnEntry } from './figureBoxes';

interface SearchBoxProps extends Pick<
  InputProps,
  'className' | 'size' | 'placeholder' | 'contentAfter' | 'autoFocus' | 'onKeyDown'
> {
  label: string;
  value: string;
  onType: (text: string) => void;
}

/**
 * Narrows down what stands below it. Whoever comes back to it, or has pressed Enter, looks for something else. So the next
 * code that is scanned takes the place of the last one.
 */
export function SearchBox({ label, placeholder = label, onType, onKeyDown, ...box }: SearchBoxProps) {
  const selected = useSelectedOnEntry();
  return (
    <Input
      {...box}
      {...selected}
      autoComplete="off"
      aria-label={label}
      placeholder={placeholder}
      contentBefore={<SearchRegular />}
      onChange={(_, { value }) => onType(value)}
      onKeyDown={(event) => {
        selected.onKeyDown(event);
        onKeyDown?.(event);
      }}
    />
  );
}
