// The checkout alone on a page, over the books and the settings of the test that opened it.
import { createRoot } from 'react-dom/client';
import { tokens } from '@fluentui/react-components';
import { AppearanceProvider } from '#app/theme/AppearanceProvider';
import type { HostApi } from '#bridge/channels';
import { ensureHydrated } from '#data/books';
import { ensureInit } from '#data/settings/settingsStore';
import { ToastHost } from '#kit';
import { PosPage } from '#pages/checkout/PosPage';
import { init } from '#services/shortcuts/shortcutClient';
import { DEFAULT_SHORTCUTS } from '#shared/shortcuts/shortcuts';
import { playHost } from './host';

/**
 * `Promise<never>` lets an answer stand wherever a typed result is expected, because `never` fits
 * every type.
 */
declare global {
  /** The books, as the test gives them to the page. */
  function askHost(channel: keyof HostApi['erp'] | 'settings', ...args: unknown[]): Promise<never>;
}

// `playHost` sets `globalThis.api`, so it runs before the loads below. Each listed channel passes
// its own name on first and then its arguments, so `write(x)` becomes `askHost('write', x)`.
playHost({
  settings: { get: () => askHost('settings') },
  erp: Object.fromEntries(
    (['hydrate', 'historyKeys', 'historySlice', 'largestSaleNumber', 'write'] as const).map((channel) => [
      channel,
      (...args: unknown[]) => askHost(channel, ...args),
    ]),
  ),
  shortcuts: { getBindings: async () => DEFAULT_SHORTCUTS },
});

// Rendering waits for all three. If one of them rejects, the module stops here and the page stays
// empty.
await Promise.all([ensureInit(), ensureHydrated(), init()]);

const root = document.getElementById('root');
// `getElementById` may give null, and then nothing is rendered.
if (root) {
  createRoot(root).render(
    <AppearanceProvider>
      <div
        style={{
          boxSizing: 'border-box',
          height: '100%',
          padding: 16,
          backgroundColor: tokens.colorNeutralBackground2,
        }}
      >
        <PosPage printReceipt={() => undefined} printStoredReceipt={() => undefined} />
      </div>
      <ToastHost />
    </AppearanceProvider>,
  );
}
