import { focusOn } from '#kit';
import type { ReactNode, Ref } from 'react';
import { Button, type ButtonProps } from '@fluentui/react-components';
import { KeyTip } from '#services/shortcuts/KeyTip';

interface SaveButtonProps extends Pick<ButtonProps, 'className' | 'appearance' | 'icon' | 'disabled'> {
  buttonRef?: Ref<HTMLButtonElement>;
  onSave: () => void;
  children: ReactNode;
}

/**
 * Saves a bill. The cursor leaves its box only after the save has begun: leaving one can pick an item or a party, and the
 * save must notice that this changes the total which was on the screen.
 *
 * A double click counts once. The second click would save the next bill, or a total that nobody has read yet.
 */
export function SaveButton({ buttonRef, onSave, children, ...look }: SaveButtonProps) {
  return (
    <KeyTip actionId="sale.new">
      <Button
        ref={buttonRef}
        size="large"
        {...look}
        onMouseDown={(event) => event.preventDefault()}
        onClick={(event) => {
          if (event.detail > 1) return;
          onSave();
          focusOn(event.currentTarget);
        }}
      >
        {children}
      </Button>
    </KeyTip>
  );
}
