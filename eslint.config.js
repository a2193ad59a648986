/*
 * Sets the lint rules for the project, above all who may import whom. The lists of layers and
 * storeys are turned into elements, which tell what a path belongs to, and into policies, which
 * tell what each element may import. The exported entries then apply these and the project's own
 * rules to groups of files. Elements and policies both come from the lists, so a new layer or
 * storey goes in there.
 */
import tseslint from 'typescript-eslint';
import boundaries from 'eslint-plugin-boundaries';
import reactHooks from 'eslint-plugin-react-hooks';
import { distinctNames } from './scripts/lint/distinctNames.mjs';
import { figureBoxes } from './scripts/lint/figureBoxes.mjs';
import { followedReads } from './scripts/lint/followedReads.mjs';
import { importByName } from './scripts/lint/importByName.mjs';
import { noCircles } from './scripts/lint/noCircles.mjs';
import { oneScale } from './scripts/lint/oneScale.mjs';

// Who may import whom. Arrows point one way, so that each layer can be read, tested and replaced alone.
const LAYERS = {
  basics: [],
  shared: ['basics'],
  platform: ['basics'],
  bridge: ['basics', 'shared'],
  cloud: ['basics', 'shared'],
  main: ['basics', 'shared', 'bridge', 'platform', 'cloud'],
};

// The screens from top to bottom. Each storey may import those after it, and the layers under all screens.
const STOREYS = ['app', 'pages', 'forms', 'services', 'data', 'kit', 'device'];
/**
 * Platform, cloud and main are left out, so no screen may import them.
 */
const UNDER_SCREENS = ['basics', 'shared', 'bridge'];

const ELEMENTS = [
  ...Object.keys(LAYERS).map((type) => ({ type, pattern: `src/${type}` })),
  // Each page is an element of its own, which keeps it from the other pages.
  ...STOREYS.map((type) => ({ type, pattern: `renderer/src/${type === 'pages' ? 'pages/*' : type}` })),
].map((element) => ({ ...element, partialMatch: false }));

/**
 * Builds one policy: whatever matches from may import elements of the given types. An empty list
 * allows none, as for basics.
 */
const mayImport = (from, types) => ({ from, allow: types.map((type) => ({ to: { element: { type } } })) });

/**
 * A storey's place in the list decides what it may import: forms, at level 2, gets services, data,
 * kit and device, and the three layers under the screens. Its own type isn't in the slice, so one
 * page can't import another. Entry files stand above the storeys and may import each of them.
 */
const POLICIES = [
  ...Object.entries(LAYERS).map(([type, allowed]) => mayImport({ element: { type } }, allowed)),
  ...STOREYS.map((type, level) => mayImport({ element: { type } }, [...STOREYS.slice(level + 1), ...UNDER_SCREENS])),
  mayImport({ file: { categories: 'entry' } }, [...STOREYS, ...UNDER_SCREENS]),
];

/**
 * Matches testRows.ts but not testing.ts, as a capital must follow test. The list both lifts the
 * import limits for tests and exempts them from the ban on test helpers.
 */
const TESTS = ['**/*.test.{ts,tsx}', '**/test[A-Z]*.ts'];

/**
 * Finds fc.assert, fc.check and fc.sample by the name fc alone, which is why another rule below
 * insists on that import name.
 */
const RANDOM_TEST = 'CallExpression[callee.object.name="fc"][callee.property.name=/^(assert|check|sample)$/]';
/**
 * Matches a call that has an object with retry: 0 among its own arguments, such as it('adds up', {
 * retry: 0 }, ...). Joined with the selector above, it lets a random test pass only inside such a
 * call; retry: 1 or no options at all is reported.
 */
const NEVER_RETRIED = 'CallExpression:has(> ObjectExpression:has(> Property[key.name="retry"][value.raw="0"]))';

/**
 * Where several entries match a file, a later setting of a rule replaces the earlier one whole. So
 * the entry that turns the import limits off for tests must follow the one that turns them on. The
 * two settings of no-restricted-imports cover separate folders, so neither wipes out the other,
 * and the typescript-eslint rule of that name counts as another rule.
 */
export default tseslint.config(
  { ignores: ['dist/', 'node_modules/', '.cache/'] },
  ...tseslint.configs.recommended,
  {
    plugins: {
      house: {
        rules: {
          'distinct-names': distinctNames,
          'figure-boxes': figureBoxes,
          'followed-reads': followedReads,
          'import-by-name': importByName,
          'no-circles': noCircles,
          'one-scale': oneScale,
        },
      },
    },
    rules: { 'house/distinct-names': 'error' },
  },
  {
    files: ['**/*.{ts,tsx}'],
    plugins: { boundaries },
    settings: {
      'import/resolver': { typescript: { alwaysTryTypes: true } },
      'boundaries/include': ['src/**/*', 'renderer/src/**/*'],
      'boundaries/elements': ELEMENTS,
      'boundaries/files': [{ category: 'entry', pattern: 'renderer/src/{main,web,kitGallery}.tsx' }],
    },
    rules: {
      'boundaries/dependencies': [
        'error',
        {
          default: 'disallow',
          message: '{{from.element.path}} may not import {{to.file.path}}. ARCHITECTURE.md shows who may import whom.',
          policies: POLICIES,
        },
      ],
      'boundaries/no-unknown-files': 'error',
      'house/import-by-name': 'error',
      'house/no-circles': 'error',
      'no-restricted-syntax': [
        'error',
        {
          selector: `${RANDOM_TEST}:not(${NEVER_RETRIED} *)`,
          message: 'Give a random test `{ retry: 0 }`: a second seed would hide what the first one found.',
        },
        {
          selector: 'ImportDeclaration[source.value="fast-check"] > [local.name!="fc"][type=/Specifier$/]',
          message: 'Import fast-check as `fc`: lint knows a random test by that name.',
        },
      ],
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/no-explicit-any': 'error',
    },
  },
  {
    // Tests may set up what they need from any layer.
    files: TESTS,
    rules: { 'boundaries/dependencies': 'off' },
  },
  {
    // Which is why no program code may pass for a test's helper.
    files: ['src/**/*.ts', 'renderer/src/**/*.{ts,tsx}'],
    ignores: TESTS,
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [{ regex: '/test[A-Z]\\w*$', caseSensitive: true, message: 'A file named so is for tests only.' }],
        },
      ],
    },
  },
  {
    // These layers also run in a page and on a phone.
    files: ['src/{basics,shared}/**/*.ts'],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              group: ['node:*', 'better-sqlite3', 'react'],
              message: 'This layer runs everywhere: no Node, no React.',
            },
          ],
        },
      ],
    },
  },
  {
    files: ['renderer/**/*.{ts,tsx}'],
    plugins: { 'react-hooks': reactHooks },
    rules: {
      'house/followed-reads': 'error',
      'house/one-scale': 'error',
      'react-hooks/rules-of-hooks': 'error',
      'react-hooks/exhaustive-deps': ['warn', { additionalHooks: '^useFromBooks$' }],
    },
  },
  {
    files: ['renderer/src/**/*.{ts,tsx}'],
    ignores: ['renderer/src/kit/fields/{DecimalBox.tsx,figureBoxes.ts}'],
    rules: { 'house/figure-boxes': 'error' },
  },
  {
    files: ['renderer/**/*.{ts,tsx}'],
    ignores: ['renderer/src/kit/{controls/Tip,fields/SpinButton}.tsx'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          name: '@fluentui/react-components',
          importNames: ['Dropdown', 'Combobox'],
          message: "Use the kit's: there the first arrow key after typing stays on the match.",
        },
        {
          name: '@fluentui/react-components',
          importNames: ['SpinButton'],
          message: "Use the kit's: there the next number typed replaces the one that is there.",
        },
        {
          name: '@fluentui/react-components',
          importNames: ['Tooltip'],
          message: "Use the kit's `Tip`, which goes away on a click.",
        },
      ],
    },
  },
);
