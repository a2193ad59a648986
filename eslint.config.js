import tseslint from 'typescript-eslint';
import boundaries from 'eslint-plugin-boundaries';
import reactHooks from 'eslint-plugin-react-hooks';

// Who may import whom. Arrows point one way, so that each layer can be read, tested and replaced alone.
const LAYERS = {
  shared: [],
  platform: [],
  bridge: ['shared'],
  cloud: ['shared'],
  main: ['shared', 'bridge', 'platform', 'cloud'],
  renderer: ['shared', 'bridge'],
};

export default tseslint.config(
  { ignores: ['dist/', 'node_modules/', '.cache/'] },
  ...tseslint.configs.recommended,
  {
    files: ['**/*.{ts,tsx}'],
    plugins: { boundaries },
    settings: {
      'import/resolver': { typescript: { alwaysTryTypes: true } },
      'boundaries/include': ['src/**/*', 'renderer/src/**/*'],
      'boundaries/elements': [
        ...['shared', 'platform', 'bridge', 'cloud', 'main'].map((type) => ({ type, pattern: `src/${type}` })),
        { type: 'renderer', pattern: 'renderer/src' },
      ],
    },
    rules: {
      'boundaries/dependencies': [
        'error',
        {
          default: 'disallow',
          message: '{{from.element.types}} may not import {{to.element.types}}',
          policies: Object.entries(LAYERS).map(([from, allowed]) => ({
            from: { element: { type: from } },
            allow: [from, ...allowed].map((type) => ({ to: { element: { type } } })),
          })),
        },
      ],
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/no-explicit-any': 'error',
    },
  },
  {
    // Tests may set up what they need from any layer.
    files: ['**/*.test.{ts,tsx}', '**/test[A-Z]*.ts'],
    rules: { 'boundaries/dependencies': 'off' },
  },
  {
    // The data layer also runs in a page and on a phone.
    files: ['src/shared/**/*.ts'],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              group: ['node:*', 'better-sqlite3', 'react'],
              message: 'The shared layer runs everywhere: no Node, no React.',
            },
          ],
        },
      ],
    },
  },
  {
    files: ['renderer/**/*.{ts,tsx}'],
    plugins: { 'react-hooks': reactHooks },
    rules: { 'react-hooks/rules-of-hooks': 'error', 'react-hooks/exhaustive-deps': 'warn' },
  },
);
