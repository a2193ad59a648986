import type { KeyboardEvent } from 'react';
import type { DropdownState } from '@fluentui/react-components';

type Option = ReturnType<DropdownState['getOptionById']>;

/** The line of an open list that somebody went to, and the key that led there. */
export interface WentTo {
  by: KeyboardEvent<HTMLButtonElement>;
  line: Option;
}

interface FocusedList {
  wentTo: { current: WentTo | undefined };
  leave: () => void;
}

let focused: FocusedList | undefined;

/** To be called while a drop-down has the focus. The returned function ends that. */
export function holdFocused(list: FocusedList): () => void {
  focused = list;
  return () => {
    if (focused === list) focused = undefined;
  };
}

/**
 * Chooses what is marked in the drop-down that has the cursor, as leaving it does. For whatever happens to a form without
 * moving the cursor, such as a shortcut that saves it.
 */
export const leaveList = (): void => focused?.leave();

/**
 * To be called before a scanner types into whatever has the cursor. The returned function leaves the drop-down with what
 * was marked before those keys.
 */
export function holdMarked(): () => void {
  const line = focused?.wentTo.current?.line;
  return () => {
    const now = focused?.wentTo;
    if (now?.current) now.current = { ...now.current, line };
    leaveList();
  };
}
