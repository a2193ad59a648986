// Run before the tests that drive the program in a browser, and not when only others are asked for.
export { ensureBuilt as default } from '../scripts/build.mjs';
