import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import tsconfig from './tsconfig.json' with { type: 'json' };

const inScreens = (path: string) => fileURLToPath(new URL(`renderer/${path}`, import.meta.url));

const ONLY_WHERE_USED = /\/kit\/(controls\/|dialogs\/PlainDialog)/;

export default defineConfig({
  root: inScreens(''),
  plugins: [react()],
  // Otherwise it looks for one in the folders above, where another user may have left code.
  css: { postcss: {} },
  // The same goes for a "tsconfig.json".
  resolve: {
    alias: Object.entries(tsconfig.compilerOptions.paths).map(([name, [place = '']]) => ({
      find: name.replace('/*', ''),
      replacement: fileURLToPath(new URL(place.replace('/*', ''), import.meta.url)),
    })),
  },
  build: {
    outDir: '../dist/renderer',
    emptyOutDir: true,
    chunkSizeWarningLimit: 4000,
    // Making a style sheet counts as an effect, which would tie these to the kit's index and so to the checkout's start.
    rolldownOptions: {
      // The page that a host serves, and the one of the builds without a host. They share their files.
      input: [inScreens('index.html'), inScreens('web.html')],
      treeshake: { moduleSideEffects: (id) => (ONLY_WHERE_USED.test(id) ? false : undefined) },
    },
  },
});
