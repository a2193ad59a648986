/**
 * Answers what takes the line that is marked now. Whoever went to a line has chosen it, however the list is left. That in turn
 * answers why there is nothing to take for what was typed.
 */
type Marked = () => () => string | undefined;

let focused: Marked | undefined;

/** To be called while a list has the cursor. The returned function ends that. */
export function holdFocused(marked: Marked): () => void {
  focused = marked;
  return () => {
    if (focused === marked) focused = undefined;
  };
}

/** To be called before a scanner types. The returned function takes what was marked before its keys. */
export const holdMarked = (): ReturnType<Marked> => focused?.() ?? (() => undefined);

/**
 * Takes what is marked in the list that has the cursor, as leaving it does. For whatever happens to a form without moving the
 * cursor, such as a shortcut that saves it. Answers why that can't be.
 */
export const leaveList = (): string | undefined => holdMarked()();
