/*
 * Checks how an accent colour becomes a ramp of shades and a light or dark theme, and how the
 * user's settings become the look of the page. The expected values are written out, so a change to
 * the colour maths or the text scale shows up here.
 */
import { describe, expect, it } from 'vitest';
import { ACCENT_THEMES, getDarkThemeFor, getLightThemeFor, rampFor } from './accents';
import { lookOf } from './appearance';
import { buildRamp, rgbToHex, type ShadeKey } from './ramp';

/**
 * Object.values lists whole-number keys in ascending order, however they were set, so the text
 * runs from the lowest shade to the highest.
 */
const shades = (ramp: Record<ShadeKey, string>): string => Object.values(ramp).join(' ');

describe('the shades of an accent', () => {
  it('go from dark to light through its three own colours', () => {
    expect(shades(rampFor('teal'))).toBe(
      '#000A0A #000A0A #000A0A #000A0A #000A0A #02585B #026D71 #038387 #04B3B9 #05E4EB #29F4FA #5BF6FB #8DF9FC #BEFCFE #F0FEFF #F5FEFF',
    );
    for (const { key, color, hover, pressed } of ACCENT_THEMES)
      expect(rampFor(key)).toMatchObject({ 60: pressed, 70: hover, 80: color });
  });

  it('are blue for an unknown key, and built once', () => {
    expect(rampFor('gold')).toEqual(rampFor('blue'));
    // toBe compares identity: a second call has to return the same object, even for a key that no
    // accent has.
    expect(rampFor('gold')).toBe(rampFor('gold'));
    expect(getDarkThemeFor('pink')).toBe(getDarkThemeFor('pink'));
  });

  it('of a grey are greys', () => {
    const ramp = buildRamp({ color: '#808080', hover: '#707070', pressed: '#606060' });
    // The pattern wants the same pair of digits three times, which means equal red, green and
    // blue.
    for (const shade of Object.values(ramp)) expect(shade).toMatch(/^#(..)\1\1$/);
  });

  // Channels are rounded and then kept within 0 to 255: 127.5 becomes 128, which is 80 in hex.
  it.each([
    [127.5, '80'],
    [-3, '00'],
    [300, 'FF'],
  ])('write the channel %d as %s', (channel, digits) => expect(rgbToHex(channel, 0, 0)).toBe(`#${digits}0000`));
});

describe('the look of the page', () => {
  // The system's preference counts in 'system' mode only; the first two rows set it against the
  // chosen mode.
  it.each([
    ['light', true, false],
    ['dark', false, true],
    ['system', true, true],
    ['system', false, false],
  ] as const)('in %s mode with a dark system (%s) is dark: %s', (themeMode, prefersDark, dark) => {
    const look = lookOf({ themeMode, accent: 'red' }, prefersDark);
    expect([look.dark, look.theme]).toEqual([dark, dark ? getDarkThemeFor('red') : getLightThemeFor('red')]);
  });

  // Text scales from 14px on 20px: 'sm' is 0.88 of that and 'lg' 1.18. An unknown size keeps the
  // base, with a root of 100%.
  it.each([
    ['sm', '100%', '12.32px', '17.6px'],
    ['md', '110%', '14px', '20px'],
    ['lg', '125%', '16.52px', '23.6px'],
    ['huge', '100%', '14px', '20px'],
  ])('in text size %s', (fontSize, rootFontSize, text, line) => {
    const look = lookOf({ fontSize: fontSize as 'sm' }, false);
    expect(look).toMatchObject({ rootFontSize, theme: { fontSizeBase300: text, lineHeightBase300: line } });
    // Spacing and weight must stay as they are while the text scales.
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
