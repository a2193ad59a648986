import type { ComponentProps, ReactNode } from 'react';
import { FAB_CLEARANCE, ListDetailLayout, MasterListPane, Page, PhonePage, useResponsiveLayout } from '#kit';

interface MasterDetailProps {
  pane: ComponentProps<typeof MasterListPane>;
  /** Another key begins a list of its own, which starts scrolled to the top. */
  listKey?: string;
  /** Over the two panes. A phone has its floating button and the page menu instead. */
  header: ReactNode;
  attachedTop?: boolean;
  /** Over the list on a phone. */
  phoneHeader?: ReactNode;
  add: Pick<ComponentProps<typeof PhonePage>, 'addLabel' | 'onAdd'>;
  /** A `RecordDetail`, while a record is selected. */
  detail: ReactNode;
  /** Whether a phone shows the detail, which covers the list there. */
  detailOpen: boolean | undefined;
  /** Stands in the place of the detail while no record is selected. */
  hint?: ReactNode;
}

/** A list beside the detail of its selected record. On a phone the detail opens over the list. */
export function MasterDetail({
  pane,
  listKey,
  header,
  attachedTop = true,
  phoneHeader,
  add,
  detail,
  detailOpen,
  hint,
}: MasterDetailProps) {
  if (useResponsiveLayout().layout === 'phone') {
    return (
      <PhonePage {...add} addTourAnchor="page-add">
        {phoneHeader}
        <MasterListPane key={listKey} {...pane} noSelectedState rowInset={8} listBottomSpace={FAB_CLEARANCE} />
        {detailOpen && detail}
      </PhonePage>
    );
  }
  return (
    <Page>
      {header}
      <ListDetailLayout
        attachedTop={attachedTop}
        list={<MasterListPane key={listKey} {...pane} />}
        detail={detail || hint}
      />
    </Page>
  );
}
