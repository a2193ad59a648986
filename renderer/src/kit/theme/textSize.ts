import { tokens } from '@fluentui/react-components';

/** The size in pixels that `fontSizeBase300` has while the user hasn't changed the text size. */
export const USUAL_TEXT = 14;

/** A length for boxes with figures, which must grow with the text: a figure that is cut off reads like another one. */
export const withText = (pixels: number): string => `calc(${pixels / USUAL_TEXT} * ${tokens.fontSizeBase300})`;
