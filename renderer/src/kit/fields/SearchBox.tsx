import { useRef } from 'react';
import { Input, type InputProps } from '@fluentui/react-components';
import { SearchRegular } from '@fluentui/react-icons';
import { focusOn } from './figureBoxes';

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
 * code that is scanned takes the place of the last one. Until then a click places the cursor, to correct the text.
 */
export function SearchBox({ label, placeholder = label, onType, onKeyDown, ...box }: SearchBoxProps) {
  const isTyping = useRef(false);
  return (
    <Input
      {...box}
      autoComplete="off"
      aria-label={label}
      placeholder={placeholder}
      contentBefore={<SearchRegular />}
      onChange={(_, { value }) => onType(value)}
      onFocus={({ currentTarget }) => currentTarget.select()}
      onMouseDown={(event) => {
        if (isTyping.current) return;
        isTyping.current = true;
        // The browser would place the cursor at the end of the click.
        event.preventDefault();
        focusOn(event.currentTarget);
        event.currentTarget.select();
      }}
      onKeyDown={(event) => {
        isTyping.current = event.key !== 'Enter';
        if (!isTyping.current) event.currentTarget.select();
        onKeyDown?.(event);
      }}
      onBlur={() => void (isTyping.current = false)}
    />
  );
}
