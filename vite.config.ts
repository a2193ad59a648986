import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig, type UserConfig } from 'vite';
import tsconfig from './tsconfig.json' with { type: 'json' };

const inProject = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const inScreens = (path: string) => inProject(`renderer/${path}`);

const ONLY_WHERE_USED = /\/kit\/(controls\/|dialogs\/PlainDialog)/;

/**
 * Otherwise it looks in the folders above, where another user may have left a file: for a "tsconfig.json", and for settings of
 * style sheets, which are code.
 */
const withinProject: UserConfig = {
  tsconfig: inProject('tsconfig.json'),
  css: { postcss: {} },
  resolve: {
    alias: Object.entries(tsconfig.compilerOptions.paths).map(([name, [place = '']]) => ({
      find: name.replace('/*', ''),
      replacement: inProject(place.replace('/*', '')),
    })),
  },
};

const screens: UserConfig = {
  ...withinProject,
  root: inScreens(''),
  plugins: [react()],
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
};

const host: UserConfig = {
  ...withinProject,
  build: {
    target: 'node20',
    outDir: 'dist/host',
    sourcemap: true,
    rolldownOptions: {
      input: {
        main: inProject('src/main/index.ts'),
        starterDoor: inProject('src/main/webServer/starterDoor.ts'),
        backupWorker: inProject('src/main/backup/worker.ts'),
      },
      // All packages, so that it looks for none. On Windows a path can begin like their names.
      external: /^@?[a-z][^:]/,
      // Some of the code looks for files from where it lies, so all of it lies in one folder.
      output: { chunkFileNames: '[name].js' },
    },
  },
};

export default defineConfig(({ isSsrBuild }) => (isSsrBuild ? host : screens));
