/*
 * Checks the shades built for each accent and the light and dark themes made from them, down to
 * the contrast of the texts. Most cases run over `ACCENT_THEMES`, so a new accent is tested as
 * soon as it is in that table.
 */
import { describe, expect, it } from 'vitest';
import { ACCENT_THEMES, getDarkThemeFor, getLightThemeFor, rampFor } from './accents';
import { buildRamp, contrast, rgbToHex, type ShadeKey } from './ramp';

/**
 * Keys that are whole numbers come out in ascending order, so the darkest shade is first.
 */
const shades = (ramp: Record<ShadeKey, string>): string => Object.values(ramp).join(' ');

describe('the shades of an accent', () => {
  it('go from dark to light through its three own colours', () => {
    // Teal has a lightness of about 27%, so shades 10 to 50 would fall below zero and all stop at
    // 2%.
    expect(shades(rampFor('teal'))).toBe(
      '#000A0A #000A0A #000A0A #000A0A #000A0A #02585B #026D71 #038387 #04B3B9 #05E4EB #29F4FA #5BF6FB #8DF9FC #BEFCFE #F0FEFF #F5FEFF',
    );
    for (const { key, color, hover, pressed } of ACCENT_THEMES)
      expect(rampFor(key)).toMatchObject({ 60: pressed, 70: hover, 80: color });
  });

  it('are blue for an unknown key, and built once', () => {
    // Equal but not the same object, as each key, even an unknown one, has its own entry in the
    // cache.
    expect(rampFor('gold')).toEqual(rampFor('blue'));
    expect(rampFor('gold')).toBe(rampFor('gold'));
    expect(getDarkThemeFor('pink')).toBe(getDarkThemeFor('pink'));
  });

  it.each(ACCENT_THEMES)("colour a pressed button in $key's own shade", ({ key, pressed }) => {
    const themes = [getLightThemeFor(key), getDarkThemeFor(key)];
    expect(themes.map((theme) => theme.colorBrandBackgroundPressed)).toEqual([pressed, pressed]);
  });

  it('of a grey are greys', () => {
    const ramp = buildRamp({ color: '#808080', hover: '#707070', pressed: '#606060' });
    for (const shade of Object.values(ramp)) expect(shade).toMatch(/^#(..)\1\1$/);
  });

  it.each([
    [127.5, '80'],
    [-3, '00'],
    [300, 'FF'],
  ])('write the channel %d as %s', (channel, digits) => expect(rgbToHex(channel, 0, 0)).toBe(`#${digits}0000`));
});

it.each(ACCENT_THEMES)('in $key, texts can be read on the page, in a chosen row and on a button', ({ key }) => {
  for (const theme of [getLightThemeFor(key), getDarkThemeFor(key)]) {
    const { colorNeutralBackground1: page, colorNeutralBackground1Selected: row } = theme;
    const pairs = [
      ...[page, row].flatMap((ground) => [
        [theme.colorBrandForeground1, ground],
        [theme.colorStatusDangerForeground1, ground],
      ]),
      [theme.colorNeutralForegroundOnBrand, theme.colorBrandBackground],
    ] as const;
    // Keeps the pairs that fail, so that a failing test shows their colours.
    expect(pairs.filter(([text, ground]) => contrast(text, ground) < 4.5)).toEqual([]);
  }
});
