import { useRef, useState } from 'react';
import { figureProblem } from '#shared/rules/typedFigures';
import { DecimalBox, type DecimalBoxProps } from './DecimalBox';

interface StoredFigureProps extends Omit<DecimalBoxProps, 'value' | 'onType' | 'onFocus'> {
  stored: string;
  onStore: (text: string) => void;
}

/**
 * Stores each figure as it is typed. A text that can't be meant stays in the box, which says so, and the figure
 * that was there before holds. So does an empty box, which shows what it stands for.
 */
export function StoredFigure({ stored, onStore, problemOf = figureProblem, ...box }: StoredFigureProps) {
  const [unstored, setUnstored] = useState<string>();
  const before = useRef(stored);
  const type = (text: string): void => {
    const isMeant = problemOf(text) === undefined;
    setUnstored(isMeant && text !== '' ? undefined : text);
    // Not the first digits of what was refused.
    onStore(isMeant ? text : before.current);
  };
  return (
    <DecimalBox
      {...box}
      problemOf={problemOf}
      value={unstored ?? stored}
      onFocus={() => (before.current = stored)}
      onType={type}
    />
  );
}
