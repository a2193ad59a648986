/*
 * Shows the page that belongs to a navigation key, or a notice that it is still to come. The table
 * maps keys to pages that are imported dynamically, and the component looks its key up there on
 * each render. It also decides whether the frame around the page carries the mark for the tour.
 */
import type { FunctionComponent } from 'react';
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { NavKey } from '#data/navigation/nav';
import { onFirstUse } from '#kit';
import { Caption, PageTitle, Panel } from '#kit/page/cards';

interface Utility {
  page: FunctionComponent;
  /** Whether the page itself marks the elements that its tour points to. */
  hasOwnAnchors?: boolean;
}

/**
 * Built once, outside of the component: a page wrapped anew on each render would be another
 * component to React, which would mount it again and lose its state. A key that has no entry here
 * gets the notice.
 */
const UTILITIES: Partial<Record<NavKey, Utility>> = {
  'import-data': { page: onFirstUse(async () => (await import('./importData/ImportDataPage')).ImportDataPage) },
  'barcode-gen': {
    page: onFirstUse(async () => (await import('./labels/BarcodeGenerator')).BarcodeGenerator),
    hasOwnAnchors: true,
  },
  'update-bulk': { page: onFirstUse(async () => (await import('./bulkUpdate/BulkUpdate')).BulkUpdate) },
  'export-data': { page: onFirstUse(async () => (await import('./exportData/ExportDataPage')).ExportDataPage) },
  'verify-data': { page: onFirstUse(async () => (await import('./verify/VerifyData')).VerifyData) },
  'close-year': { page: onFirstUse(async () => (await import('./closeYear/CloseYear')).CloseYear) },
};

const useStyles = makeStyles({
  container: { height: '100%' },
  centred: { display: 'grid', placeItems: 'center', textAlign: 'center' },
});

/** The page of one entry of the section "Utilities". */
export function UtilitiesPage({ utilKey, title }: { utilKey: NavKey; title: string }) {
  const styles = useStyles();
  const utility = UTILITIES[utilKey];
  if (!utility) {
    return (
      <div className={mergeClasses(styles.container, styles.centred)}>
        <Panel>
          <PageTitle>{title}</PageTitle>
          <Caption>This utility is coming soon.</Caption>
        </Panel>
      </div>
    );
  }
  // React leaves an undefined attribute out, so the frame of a page with its own anchors has no
  // mark that competes with them.
  return (
    <div className={styles.container} data-tour={utility.hasOwnAnchors ? undefined : 'util-header'}>
      <utility.page />
    </div>
  );
}
