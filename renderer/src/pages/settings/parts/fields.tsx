import { useState, type MouseEvent, type ReactElement } from 'react';
import { Button, Input, type ButtonProps } from '@fluentui/react-components';
import { DeleteRegular } from '@fluentui/react-icons';
import { RevealButton, TONES, Tip } from '#kit';
import { isSecondClick } from '#kit/dialogs/secondClick';

interface SecretInputProps {
  value: string;
  onChange: (value: string) => void;
  placeholder?: string;
}

/** A field for a password or key, which is hidden until the eye button is pressed. */
export function SecretInput({ onChange, ...input }: SecretInputProps) {
  const [isShown, setShown] = useState(false);
  return (
    <Input
      {...input}
      type={isShown ? 'text' : 'password'}
      // Keeps the browser from filling in the password of the sign-in.
      autoComplete="new-password"
      spellCheck={false}
      contentAfter={<RevealButton label="Toggle password visibility" isShown={isShown} onToggle={setShown} />}
      onChange={(_, { value }) => onChange(value)}
    />
  );
}

interface IconButtonProps extends Pick<ButtonProps, 'appearance' | 'shape' | 'style'> {
  label: string;
  icon: ReactElement;
  onClick: (event: MouseEvent) => void;
}

export function IconButton({ label, ...button }: IconButtonProps) {
  return (
    <Tip content={label} relationship="label">
      <Button appearance="subtle" size="small" {...button} />
    </Tip>
  );
}

/** Takes a row out of its list. A double click counts once, as the next row has come under the pointer by the second. */
export function DeleteButton({ label = 'Delete', onClick }: { label?: string; onClick: () => void }) {
  return (
    <IconButton
      label={label}
      icon={<DeleteRegular />}
      style={{ color: TONES.red }}
      onClick={(event) => isSecondClick(event) || onClick()}
    />
  );
}
