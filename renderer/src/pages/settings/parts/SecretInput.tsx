import { useState } from 'react';
import { Input } from '@fluentui/react-components';
import { RevealButton } from '#kit';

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
