import type { MouseEvent, ReactNode, Ref } from 'react';
import { Button, type ButtonProps } from '@fluentui/react-components';

interface SaveButtonProps extends Pick<ButtonProps, 'className' | 'appearance' | 'icon' | 'disabled'> {
  buttonRef?: Ref<HTMLButtonElement>;
  onSave: (click: MouseEvent) => void;
  children: ReactNode;
}

/**
 * Saves a bill. The cursor leaves its box only after the save has begun: leaving one can pick an item or a party, and the
 * save must notice that this changes the total which was on the screen.
 */
export function SaveButton({ buttonRef, onSave, children, ...look }: SaveButtonProps) {
  return (
    <Button
      ref={buttonRef}
      size="large"
      {...look}
      onMouseDown={(event) => event.preventDefault()}
      onClick={(event) => {
        onSave(event);
        event.currentTarget.focus();
      }}
    >
      {children}
    </Button>
  );
}
