/*
 * Checks how appearance settings turn into a look: dark or light, text sizes, and the direction of
 * the language. Each test passes only the settings it is about, so the rest fall back to their
 * defaults.
 */
import { describe, expect, it } from 'vitest';
import { getDarkThemeFor, getLightThemeFor } from '#kit/theme/accents';
import { lookOf } from './appearance';

describe('the look of the page', () => {
  // Only "system" listens to the operating system; the first two rows set it against the chosen
  // mode.
  it.each([
    ['light', true, false],
    ['dark', false, true],
    ['system', true, true],
    ['system', false, false],
  ] as const)('in %s mode with a dark system (%s) is dark: %s', (themeMode, prefersDark, dark) => {
    const look = lookOf({ themeMode, accent: 'red' }, prefersDark);
    expect([look.dark, look.theme]).toEqual([dark, dark ? getDarkThemeFor('red') : getLightThemeFor('red')]);
  });

  // The pixel sizes are 14px and 20px times a factor: 14 × 0.88 = 12.32 and 20 × 1.18 = 23.6. The
  // unknown size "huge" gets factor 1 and a root of 100%, not the 110% of "md".
  it.each([
    ['sm', '100%', '12.32px', '17.6px'],
    ['md', '110%', '14px', '20px'],
    ['lg', '125%', '16.52px', '23.6px'],
    ['huge', '100%', '14px', '20px'],
  ])('in text size %s', (fontSize, rootFontSize, text, line) => {
    const look = lookOf({ fontSize: fontSize as 'sm' }, false);
    expect(look).toMatchObject({ rootFontSize, theme: { fontSizeBase300: text, lineHeightBase300: line } });
    // Spacing and font weight must come through the scaling unchanged.
    expect(look.theme).toMatchObject({
      spacingHorizontalM: '12px',
      fontWeightBold: getLightThemeFor('teal').fontWeightBold,
    });
  });

  it.each([
    ['ar', 'rtl'],
    ['ur', 'rtl'],
    ['hi', 'ltr'],
    ['de', 'ltr'],
  ])('in %s runs %s', (language, dir) =>
    expect(lookOf({ language: language as 'ar' }, false)).toMatchObject({ language, dir }),
  );
});
