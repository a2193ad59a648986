// `!` marks what belongs to the program. `--production` looks at that alone, so whatever only a test calls is unused.
export default ({ production }) => ({
  entry: [
    'scripts/*.mjs!',
    'tests/take{Pictures,Sheet}.ts',
    'src/main/index.ts!',
    'src/main/backup/worker.ts!',
    'src/main/webServer/starterDoor.ts!',
    'src/main/account/{resetPassword,serveCloud}.ts!',
    'src/main/browserBuild/serveBrowserBuild.ts!',
    'src/**/test*.child.ts',
    'renderer/src/{main,web,kitGallery}.tsx!',
    'bench/run.ts',
    'tests/pages/*.tsx',
    'tests/*.mjs',
  ],
  project: [
    '{src,renderer/src,scripts,bench,tests}/**/*.{ts,tsx,mjs}!',
    '!**/*.test.{ts,tsx}!',
    '!**/test*.{ts,tsx}!',
    '!{tests,bench,scripts/lint}/**!',
  ],
  ignoreDependencies: ['prettier'],
  // A part of a file may be exported for its test, as long as the file itself needs it.
  ignoreExportsUsedInFile: production,
});
