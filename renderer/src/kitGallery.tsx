// Pieces of the kit with every look that they can have, for whoever works on them and for the browser tests. The address
// sets how they look: `kit.html?page=charts&theme=dark&size=lg&language=ur&rows=10000`.
import { useState, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { FluentProvider, Tab, TabList, makeStyles, tokens } from '@fluentui/react-components';
import { DialogPage } from '#app/gallery/DialogPage';
import { PrintAndExport } from '#app/gallery/PrintAndExport';
import { ChartsPage } from '#app/gallery/ChartsPage';
import { QuickAddPage } from '#app/gallery/QuickAddPage';
import { lookOf } from '#app/theme/appearance';
import { CaptionButtons, ToastHost, useWindowControls } from '#kit';
import '#app/theme/page.css';

/**
 * Read once when the page loads; switching tabs doesn't write back to it.
 */
const address = new URLSearchParams(location.search);
/**
 * The 200 stands in only for a missing `rows`; an empty `rows=` is not missing and counts as 0.
 */
const count = Number(address.get('rows') ?? 200);

/**
 * The keys serve as the `page` value in the address and as the tab values. The elements are
 * created here at load, so `count` has to be set before, but a page is mounted only while its tab
 * is selected.
 */
const PAGES: Record<string, { label: string; page: ReactNode }> = {
  dialogs: { label: 'Dialogs and toasts', page: <DialogPage /> },
  print: { label: 'Print and export', page: <PrintAndExport count={count} /> },
  charts: { label: 'Charts', page: <ChartsPage count={count} /> },
  quickAdd: { label: 'Quick-add', page: <QuickAddPage /> },
};

/**
 * `minHeight: 0` lets the content shrink below its natural height, so it can't push the frame past
 * the window.
 */
const useStyles = makeStyles({
  frame: { display: 'flex', flexDirection: 'column', height: '100vh', backgroundColor: tokens.colorNeutralBackground2 },
  top: {
    display: 'flex',
    flexShrink: 0,
    height: '56px',
    overflowX: 'auto',
    backgroundColor: tokens.colorNeutralBackground1,
  },
  content: { flex: '1 1 0', minHeight: 0, padding: tokens.spacingHorizontalL },
});

/**
 * Narrows an address value to one of the listed choices. `theme=dark` gives "dark"; `theme=blue`
 * or no theme gives undefined, which is left to `lookOf`.
 */
const chosen = <T extends string>(name: string, choices: readonly T[]): T | undefined =>
  choices.find((choice) => choice === address.get(name));

/**
 * Computed outside the component, so that the provider and the document element below share one
 * look.
 */
const look = lookOf(
  {
    themeMode: chosen('theme', ['light', 'dark']),
    fontSize: chosen('size', ['sm', 'md', 'lg']),
    language: chosen('language', ['en', 'ur']),
  },
  false,
);

function Gallery() {
  const styles = useStyles();
  // A name that isn't in `PAGES` selects no tab and leaves the content empty.
  const [page, setPage] = useState(address.get('page') ?? 'dialogs');
  return (
    <FluentProvider theme={look.theme} dir={look.dir}>
      <div className={styles.frame}>
        <ToastHost />
        <div className={styles.top}>
          <TabList selectedValue={page} onTabSelect={(_, { value }) => setPage(String(value))}>
            {Object.entries(PAGES).map(([key, { label }]) => (
              <Tab key={key} value={key}>
                {label}
              </Tab>
            ))}
          </TabList>
          <CaptionButtons controls={useWindowControls()} />
        </div>
        <main className={styles.content}>{PAGES[page]?.page}</main>
      </div>
    </FluentProvider>
  );
}

/**
 * The provider's theme and direction apply to its own element, so the document's root is given
 * them as well. The font size has to be set on the root, because `rem` units go by it.
 */
const { documentElement } = document;
documentElement.dir = look.dir;
documentElement.dataset.theme = look.dark ? 'dark' : 'light';
documentElement.style.fontSize = look.rootFontSize;
const root = document.getElementById('root');
if (root) createRoot(root).render(<Gallery />);
