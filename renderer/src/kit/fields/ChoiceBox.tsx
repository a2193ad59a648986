import { comparable } from '#basics/comparable';
import { useCallback, useMemo, useState } from 'react';
import { bestMatches } from '#basics/bestMatches';
import { goToNextField } from './goOn';
import { PickBox } from './PickBox';

/** A stored value and the text that shows for it. */
export interface Choice {
  value: string;
  label: string;
  /** By what it is found besides, such as the codes of an item. */
  others?: string;
}

/** An option as its value and label, which are the same for a text alone. */
export const optOf = <Value extends string>(option: Value | { value: Value; label: string }) =>
  typeof option === 'string' ? { value: option, label: option } : option;

const textOf = ({ text }: { text: string }): string => text;
const othersOf = ({ others }: { others: string }): string => others;

interface ChoiceBoxProps {
  /** The same list while nothing changed. */
  choices: readonly Choice[];
  /** Empty while nothing is chosen. */
  value: string;
  onChange: (value: string) => void;
  placeholder?: string;
}

/**
 * One of a great many choices, such as the shop's items or parties. Typing narrows the list and takes the former choice
 * back, so that a form is never saved with another one than it shows.
 */
export function ChoiceBox({ choices, value, onChange, ...field }: ChoiceBoxProps) {
  const [typed, setTyped] = useState<string>();
  const lines = useMemo(
    () => choices.map(({ value: key, label: text, others = '' }) => ({ key, text, others })),
    [choices],
  );
  const isTyping = typed !== undefined;
  const options = useCallback((text: string) => bestMatches(lines, text, textOf, othersOf), [lines]);
  const choose = (key: string): void => {
    setTyped(undefined);
    onChange(key);
  };
  const leave = (): void => {
    if (!isTyping) return;
    const name = comparable(typed.trim());
    const found = name ? options(name) : [];
    const meant = found.length > 1 ? found.filter(({ text }) => comparable(text) === name) : found;
    choose(meant.length === 1 && meant[0] ? meant[0].key : '');
  };
  return (
    <PickBox
      {...field}
      onTaken={goToNextField}
      value={typed ?? lines.find(({ key }) => key === value)?.text ?? value}
      pickedKey={isTyping ? undefined : value}
      options={options}
      onType={(text) => {
        setTyped(text);
        onChange('');
      }}
      onPick={({ key }) => choose(key)}
      onLeave={leave}
    />
  );
}
