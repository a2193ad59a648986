// The characters that the boxes of the item form take. Only typed or pasted text is filtered: a stored text may have
// come from the checkout, an import or the cloud, and must survive an edit of its other parts.

const MAX_NUMBER_DIGITS = 7;

const exceedsDigitLimit = (text: string): boolean => text.replace(/\D/g, '').length > MAX_NUMBER_DIGITS;

/** The text that a box keeps when the user changes it from `before` to `after`. */
type Typing = (before: string, after: string) => string;

const without =
  (refused: RegExp, maxLength = Infinity): Typing =>
  (before, after) => {
    const { start, added, end } = changeOf(before, after);
    const room = Math.max(0, maxLength - start.length - end.length);
    return start + added.replace(refused, '').slice(0, room) + end;
  };

export const TYPING = {
  amount: (before, after) => (changeOf(before, after).added && exceedsDigitLimit(after) ? before : after),
  words: without(/[^A-Za-z ]/g),
  modelNumber: without(/[^A-Za-z\d]/g, 7),
  size: without(/[^A-Za-z\d]/g, 8),
} satisfies Record<string, Typing>;

/** A changed text as what stayed at its start, what is new, and what stayed at its end. */
function changeOf(before: string, after: string): { start: string; added: string; end: string } {
  const most = Math.min(before.length, after.length);
  let start = 0;
  while (start < most && before[start] === after[start]) start++;
  let end = 0;
  while (start + end < most && before.at(-1 - end) === after.at(-1 - end)) end++;
  const addedUpTo = after.length - end;
  return { start: after.slice(0, start), added: after.slice(start, addedUpTo), end: after.slice(addedUpTo) };
}
