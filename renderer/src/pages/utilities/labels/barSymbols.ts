import bwip from 'bwip-js/browser';
import { ean13CheckDigit } from '#shared/rules/productNumbers';

/** A barcode as a row of modules, "1" for a dark one and "0" for a light one, with the characters that it carries. */
interface BarSymbol {
  modules: string;
  text: string;
}

/** An EAN-13 of the digits in a text: the first twelve, filled up with zeros in front, and their check digit. */
export function ean13Modules(digits: string): BarSymbol {
  const data = digits.replace(/\D/g, '').padStart(12, '0').slice(0, 12);
  const text = data + ean13CheckDigit(data);
  return { modules: draw({ bcid: 'ean13', text }), text };
}

const START_B = 104;

/** A Code 128 in code set B. Characters that it has no sign for are left out. */
export function code128Modules(typed: string): BarSymbol {
  const text = typed.replace(/[^ -~]/g, '');
  const values = [START_B, ...[...text].map((character) => character.charCodeAt(0) - 32)];
  // With the raw values given, the library can't switch to a denser code set.
  const codewords = values.map((value) => `^${String(value).padStart(3, '0')}`).join('');
  return { modules: draw({ bcid: 'code128', text: codewords, raw: true }), text };
}

function draw(options: { bcid: string; text: string; raw?: boolean }): string {
  const [symbol] = bwip.raw(options);
  if (!symbol || !('sbs' in symbol)) throw new Error(`${options.bcid} has no bars.`);
  return widthsToModules(symbol.sbs.join(''));
}

/** Bars and spaces in turn, each as wide as its digit says. */
export const widthsToModules = (widths: string, startBar = true): string =>
  [...widths].map((width, place) => ((place % 2 === 0) === startBar ? '1' : '0').repeat(Number(width))).join('');

interface SvgOptions {
  height?: number;
  moduleWidth?: number;
  color?: string;
}

/** An image of the bars alone, which stretches to the box that it is put in. */
export function modulesToSvg(
  modules: string,
  { height = 40, moduleWidth = 1, color = '#111' }: SvgOptions = {},
): string {
  const bars = [...modules.matchAll(/1+/g)].map(
    ({ index, 0: bar }) =>
      `<rect x="${index * moduleWidth}" y="0" width="${bar.length * moduleWidth}" height="${height}" fill="${color}"/>`,
  );
  const box = `0 0 ${modules.length * moduleWidth} ${height}`;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${box}" width="100%" height="${height}" preserveAspectRatio="none" shape-rendering="crispEdges">${bars.join('')}</svg>`;
}
