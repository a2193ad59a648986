import type { Theme } from '@fluentui/react-components';

/**
 * The one scale of all screens. Sizes come from the theme's tokens, and lint refuses those that are written out.
 *
 * - Text: `fontSizeBase100` under icons, `200` beside and below things, `300` for what is read, `400` over a card,
 *   `500` over a page, `600` for the figure that counts. The `Hero` sizes are for pictures and welcomes.
 * - Weight: regular, and semibold for what is looked for.
 * - Corners: `Medium` for what is pressed or typed in, `XLarge` for what holds others, `Circular`.
 * - Gaps: `XXS` 2, `XS` 4, `SNudge` 6, `S` 8, `M` 12, `L` 16, `XL` 20, `XXL` 24 and `XXXL` 32 pixels.
 *
 * Fluent UI's own controls use steps between these. Here they get the size of a neighbour.
 */
export const withOneScale = (theme: Theme): Theme => ({
  ...theme,
  fontWeightMedium: theme.fontWeightSemibold,
  fontWeightBold: theme.fontWeightSemibold,
  borderRadiusSmall: theme.borderRadiusMedium,
  borderRadiusLarge: theme.borderRadiusXLarge,
});
