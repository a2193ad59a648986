const RIGHT_TO_LEFT = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/;
const [FIRST_STRONG_ISOLATE, POP_ISOLATE] = ['\u2068', '\u2069'];

export const hasRightToLeft = (text: string): boolean => RIGHT_TO_LEFT.test(text);

/** Marks typed text, so that an Urdu word doesn't change places with the numbers beside it. */
export const isolated = (text: string): string =>
  hasRightToLeft(text) ? FIRST_STRONG_ISOLATE + text + POP_ISOLATE : text;
