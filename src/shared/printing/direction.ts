const RIGHT_TO_LEFT = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/;
const [FIRST_STRONG_ISOLATE, POP_ISOLATE] = ['\u2068', '\u2069'];

export const hasRightToLeft = (text: string): boolean => RIGHT_TO_LEFT.test(text);

/**
 * Typed text to stand within a line of ours. Without the marks around it, an Urdu word takes the numbers beside it
 * along and swaps them: "2 درجن 100" would print as "2 100 درجن".
 */
export const isolated = (text: string): string =>
  hasRightToLeft(text) ? FIRST_STRONG_ISOLATE + text + POP_ISOLATE : text;
