const SHADE_KEYS = [10, 20, 30, 40, 50, 60, 70, 80, 90, 100, 110, 120, 130, 140, 150, 160] as const;
export type ShadeKey = (typeof SHADE_KEYS)[number];

/** The sixteen shades of one brand colour, 10 the darkest and 160 the lightest. */
type BrandRamp = Record<ShadeKey, string>;

/** How much lighter than the brand colour each shade is, in percentage points. */
const LIGHTNESS_DELTA: Record<ShadeKey, number> = {
  10: -54,
  20: -50,
  30: -45,
  40: -39,
  50: -33,
  60: -26,
  70: -18,
  80: 0,
  90: 10,
  100: 20,
  110: 30,
  120: 40,
  130: 50,
  140: 60,
  150: 70,
  160: 78,
};

interface Rgb {
  r: number;
  g: number;
  b: number;
}

export function buildRamp({ color, hover, pressed }: { color: string; hover: string; pressed: string }): BrandRamp {
  const { h, s, l } = rgbToHsl(hexToRgb(color));
  const shade = (key: ShadeKey): string => {
    const { r, g, b } = hslToRgb(h, s, clamp(l * 100 + LIGHTNESS_DELTA[key], 2, 98) / 100);
    return rgbToHex(r, g, b);
  };
  const shades = Object.fromEntries(SHADE_KEYS.map((key) => [key, shade(key)])) as BrandRamp;
  return { ...shades, 60: pressed, 70: hover, 80: color };
}

/** The strongest saturation of light shades on a dark page, where purer ones glare. */
const CALM_SATURATION = 0.5;

/** The shades with the light ones, those after the brand colour, toned down for a dark page. */
export function withCalmLights(ramp: BrandRamp): BrandRamp {
  const calm = (color: string): string => {
    const { h, s, l } = rgbToHsl(hexToRgb(color));
    const { r, g, b } = hslToRgb(h, Math.min(s, CALM_SATURATION), l);
    return rgbToHex(r, g, b);
  };
  const shades = SHADE_KEYS.map((key) => [key, key > 80 ? calm(ramp[key]) : ramp[key]]);
  return Object.fromEntries(shades) as BrandRamp;
}

/** The least contrast for small text, by the accessibility guidelines (WCAG AA). */
const LEAST_CONTRAST = 4.5;

/** The colour itself, or the nearest of its shades in which small text can be read on the background. */
export function readableOn(background: string, color: string): string {
  const { h, s, l } = rgbToHsl(hexToRgb(color));
  const step = contrast('#000000', background) > contrast('#ffffff', background) ? -0.01 : 0.01;
  let shade = color;
  for (let lightness = l; contrast(shade, background) < LEAST_CONTRAST && lightness >= 0 && lightness <= 1;) {
    lightness += step;
    const { r, g, b } = hslToRgb(h, s, lightness);
    shade = rgbToHex(r, g, b);
  }
  return shade;
}

export function contrast(one: string, other: string): number {
  const [dark = 0, light = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return (light + 0.05) / (dark + 0.05);
}

function luminance(color: string): number {
  const { r, g, b } = hexToRgb(color);
  const linear = (channel: number): number =>
    channel <= 10 ? channel / 255 / 12.92 : ((channel / 255 + 0.055) / 1.055) ** 2.4;
  return 0.2126 * linear(r) + 0.7152 * linear(g) + 0.0722 * linear(b);
}

function hexToRgb(text: string): Rgb {
  const value = parseInt(text.replace('#', ''), 16);
  return { r: (value >> 16) & 255, g: (value >> 8) & 255, b: value & 255 };
}

/** Hue in degrees, saturation and lightness from 0 to 1. */
function rgbToHsl({ r, g, b }: Rgb): { h: number; s: number; l: number } {
  const red = r / 255;
  const green = g / 255;
  const blue = b / 255;
  const max = Math.max(red, green, blue);
  const distance = max - Math.min(red, green, blue);
  const l = max - distance / 2;
  if (distance === 0) return { h: 0, s: 0, l };
  let sector = (red - green) / distance + 4;
  if (max === green) sector = (blue - red) / distance + 2;
  if (max === red) sector = ((green - blue) / distance) % 6;
  return { h: (sector * 60 + 360) % 360, s: distance / (1 - Math.abs(2 * l - 1)), l };
}

function hslToRgb(h: number, s: number, l: number): Rgb {
  const chroma = (1 - Math.abs(2 * l - 1)) * s;
  const second = chroma * (1 - Math.abs(((h / 60) % 2) - 1));
  const sectors: [number, number, number][] = [
    [chroma, second, 0],
    [second, chroma, 0],
    [0, chroma, second],
    [0, second, chroma],
    [second, 0, chroma],
    [chroma, 0, second],
  ];
  const [r, g, b] = sectors[Math.floor(h / 60)] ?? [chroma, 0, second];
  const channel = (part: number): number => (part + l - chroma / 2) * 255;
  return { r: channel(r), g: channel(g), b: channel(b) };
}

export function rgbToHex(...channels: [r: number, g: number, b: number]): string {
  const digits = channels.map((channel) =>
    Math.round(clamp(channel, 0, 255))
      .toString(16)
      .padStart(2, '0'),
  );
  return `#${digits.join('')}`.toUpperCase();
}

const clamp = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value));
