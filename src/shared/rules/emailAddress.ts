/**
 * Ignores outer blanks; needs an @ and a later dot.
 */
export const isEmail = (text: string): boolean => /^\S+@\S+\.\S+$/.test(text.trim());
