// Builds the program. Vitest runs this only before tests that drive the program in a browser.
export { ensureBuilt as default } from '../scripts/build.mjs';
