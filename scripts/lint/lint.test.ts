// The project's own lint settings, tried on files as somebody might write them. A resolver that stops finding the
// layers' names would let every import pass, and nothing else would notice.
import { ESLint } from 'eslint';
import { expect, it } from 'vitest';

const SCREENS = 'renderer/src';
const UPWARDS = 'boundaries/dependencies';
const SCALE = 'house/one-scale';
const CIRCLE = 'house/no-circles';
const FIGURES = 'house/figure-boxes';
const FOR_TESTS_ONLY = '@typescript-eslint/no-restricted-imports';

/**
 * Finds the project's settings from the working directory. The tests that only judge share this
 * instance; fixing is an option of the constructor, so the test of fixes makes its own.
 */
const eslint = new ESLint();

async function rulesBroken(filePath: string, text: string): Promise<string[]> {
  const results = await eslint.lintText(text, { filePath });
  // A text that can't be parsed gives a message without a rule, so its message stands in and shows
  // up in the failed comparison. Sorting makes the result independent of where in the text each
  // rule complains, so rows must list their rules in alphabetical order. A rule that reports twice
  // is listed twice.
  return results.flatMap(({ messages }) => messages.map(({ ruleId, message }) => ruleId ?? message)).sort();
}

/**
 * Exporting again makes a whole file of one import, with no name that is left unused.
 */
const importOf = (module: string): string => `export * from '${module}';`;
const typesOf = (module: string): string => `export type * from '${module}';`;

// Each row has a title, the path that the text pretends to have, the text, and the rules that it
// should break. The path decides which layer and settings apply, and the file needn't exist.
// `house/no-circles` compares the text with the imports of the files on disk, though. The row with
// `./billRows`, for example, holds only while some chain of imports leads from there back to
// `dates.ts`, so moving real modules can change what these rows find.
it.each([
  ['a page that imports a form', `${SCREENS}/pages/checkout/new.ts`, importOf('#forms/bill'), []],
  ['a page that imports its own core', `${SCREENS}/pages/checkout/new.ts`, importOf('./core'), []],
  ['a page that imports another', `${SCREENS}/pages/signIn/new.ts`, importOf('../checkout/core'), [UPWARDS]],
  ['a service that imports a form', `${SCREENS}/services/tax/new.ts`, importOf('#forms/bill'), [UPWARDS, CIRCLE]],
  ['types from above', `${SCREENS}/kit/new.ts`, typesOf('#data/books'), [UPWARDS, CIRCLE]],
  ['a late load from above', `${SCREENS}/data/new.ts`, "void import('#services/files');", [UPWARDS, CIRCLE]],
  ['a screen that imports the host', `${SCREENS}/app/new.ts`, importOf('#main/log'), [UPWARDS]],
  ['the platform importing the shop', 'src/platform/new.ts', importOf('#shared/rules/dates'), [UPWARDS]],
  ['a test that imports from above', `${SCREENS}/kit/new.test.ts`, importOf('#data/books'), []],
  ['program code that imports a helper of tests', 'src/main/new.ts', importOf('./db/testDatabase'), [FOR_TESTS_ONLY]],
  ['a file beside the storeys', `${SCREENS}/helpers/new.ts`, 'export {};', ['boundaries/no-unknown-files']],
  ['a page without a folder', `${SCREENS}/pages/new.ts`, 'export {};', ['boundaries/no-unknown-files']],
  ['a circle of types', 'src/shared/settings/settings.ts', typesOf('./defaults'), [CIRCLE]],
  ['a circle through a third file', 'src/shared/rules/dates.ts', importOf('./billRows'), [CIRCLE]],
  ['a circle through a namespace', 'src/shared/rules/dates.ts', "export * as prices from './prices';", [CIRCLE]],
  [
    'a circle through an inline type',
    'src/shared/rules/dates.ts',
    "export type P = typeof import('./prices');",
    [CIRCLE],
  ],
  ['two folders that need each other', 'src/shared/rules/new.ts', typesOf('../erp/delta'), [CIRCLE]],
  [
    'fast-check by another name',
    'src/shared/new.test.ts',
    "import { assert } from 'fast-check'; assert();",
    ['no-restricted-syntax'],
  ],
  ['a size that a page writes out', `${SCREENS}/pages/items/new.ts`, "export const row = { gap: '8px' };", [SCALE]],
  ['a size of the theme', `${SCREENS}/pages/items/new.ts`, "export const row = { width: '8px', gap: 0 };", []],
  ['a box of its own for a figure', `${SCREENS}/pages/items/new.tsx`, '<input inputMode="decimal" />;', [FIGURES]],
  ['a focus that selects no figure', `${SCREENS}/pages/items/new.ts`, 'document.body.focus();', [FIGURES]],
  [
    "a list that isn't the kit's",
    `${SCREENS}/pages/items/new.tsx`,
    "export { Dropdown } from '@fluentui/react-components';",
    ['no-restricted-imports'],
  ],
  ['names that differ in case', `${SCREENS}/app/search/settingsSearch.ts`, 'export {};', ['house/distinct-names']],
  ['a module named like a folder', `${SCREENS}/kit/Grid.tsx`, 'export {};', ['house/distinct-names']],
  ['folders that differ in case', `${SCREENS}/kit/Grid/new.ts`, 'export {};', ['house/distinct-names']],
])('judges %s', async (_what, file, text, broken) => {
  expect(await rulesBroken(file, text)).toEqual(broken);
});

// From `services/tax`, four steps up reach the project's folder, so the first path lies in another
// layer and becomes `#shared/rules/dates`. `#services/files` is in the same layer as the importing
// file and becomes `../files`.
it.each([
  ['../../../../src/shared/rules/dates', '#shared/rules/dates'],
  ['../../kit', '#kit'],
  ['#services/files', '../files'],
  ['#services/tax/storedSales', './storedSales'],
])('has a service import %s as %s', async (written, proper) => {
  const filePath = `${SCREENS}/services/tax/new.ts`;
  // ESLint sets `output` only when it changed the text, so a spelling that is wrongly left alone
  // gives undefined and fails here.
  const [result] = await new ESLint({ fix: true }).lintText(importOf(written), { filePath });
  expect(result?.output).toBe(importOf(proper));
});

// The options are pasted between the title and the function of a test that calls `fc.assert`.
// Leaving them out is as wrong as allowing two retries.
it.each([
  ['', ['no-restricted-syntax']],
  ['{ retry: 2 },', ['no-restricted-syntax']],
  ['{ retry: 0, timeout: 1 },', []],
])('judges a random test with the options "%s"', async (options, broken) => {
  const text = `it('holds', ${options} () => fc.assert(property));`;
  expect(await rulesBroken('src/shared/new.test.ts', text)).toEqual(broken);
});

// What counts is when the read runs. The second row expects two reports, because `useMemo` and
// `find` both call back while the view is drawn: one for `UNITS` and one for `getUnitById`. The
// functions given to `useState`, `onClick` and `useEffect` aren't followed up to the view, and
// `countUnits` is named like neither a component nor a hook.
it.each([
  ['function View() { return UNITS.map(() => 1); }', ['house/followed-reads']],
  [
    'const View = ({ id }) => { useMemo(() => UNITS.find(() => getUnitById(id)), [id]); };',
    Array(2).fill('house/followed-reads'),
  ],
  ["const useUnits = () => useFromBooks(() => UNITS, [], 'units');", ['house/followed-reads']],
  ["const useUnits = () => useFromBooks(() => [...UNITS], [], 'units');", []],
  ["const useUnit = (id) => useFromBooks(() => getUnitById(id), [], 'units');", ['react-hooks/exhaustive-deps']],
  ['const useFirst = () => useState(() => UNITS[0]);', []],
  ['const View = () => <button onClick={() => UNITS.forEach(print)} />;', []],
  ['const View = () => { const print = () => UNITS.length; useEffect(print); };', []],
  ['const countUnits = () => UNITS.length;', []],
])('judges how a view reads the books: %s', async (view, broken) => {
  const text = `import { UNITS, getUnitById, useFromBooks } from '#data/books'; ${view}`;
  const rules = await rulesBroken(`${SCREENS}/pages/items/New.tsx`, text);
  // Such short snippets may break other rules too, so only those about reads of the books and
  // about hooks are compared.
  expect(rules.filter((rule) => /followed|hooks/.test(rule))).toEqual(broken);
});
