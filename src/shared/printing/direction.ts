const RIGHT_TO_LEFT = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/;
const [FIRST_STRONG_ISOLATE, POP_ISOLATE] = ['\u2068', '\u2069'];

export const hasRightToLeft = (text: string): boolean => RIGHT_TO_LEFT.test(text);

/**
 * Marks typed text so that its direction doesn't affect the rest of the line. Without the marks, an Urdu word changes
 * places with the numbers beside it: "2 درجن 100" would print as "2 100 درجن".
 */
export const isolated = (text: string): string =>
  hasRightToLeft(text) ? FIRST_STRONG_ISOLATE + text + POP_ISOLATE : text;
