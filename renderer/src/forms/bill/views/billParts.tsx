/*
 * Holds small parts that stand around the rows of a bill: totals, a waiting notice, the line with
 * Add Row and the attachments. Each reads what it shows from the bill through useBill and changes
 * it through the entry, so none of them needs props from the form.
 */
import { Button, tokens } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { formatNum, chargedRs } from '#data/books';
import { AttachmentTile, TONES, TextAttachmentTile, notifyWhenFailed } from '#kit';
import { pickAttached } from '#services/files';
import { useBillLayout } from './layout';
import { useBill, useBillEntry } from './useBill';

/** Stands after the label of a box that must be filled in. */
export const RequiredMark = () => (
  <span style={{ color: TONES.red, marginInlineStart: tokens.spacingHorizontalXS }} aria-hidden>
    *
  </span>
);

/**
 * A payment has its own label for the amount. Other kinds say whether the sum is to be received,
 * as for a sale, or paid.
 */
export function GrandTotal() {
  const styles = useBillLayout();
  const { kind, isSale, amountLabel } = useBillEntry().kind;
  const grandTotal = useBill(({ figures }) => figures.grandTotal);
  const totalLabel = isSale ? 'Total Receivable' : 'Total Payable';
  return (
    <span role="status" className={styles.receivable}>
      {kind === 'payment' ? amountLabel : totalLabel}: <b className={styles.grandTotal}>{chargedRs(grandTotal)}</b>
    </span>
  );
}

/** Says why the buttons that save are off while the tax authority takes its time. */
export function AuthorityWait() {
  // The outer span stays even without a text: screen readers announce a change inside a status
  // that is already on the page more reliably than one that appears along with its text.
  const styles = useBillLayout();
  const awaitsAuthority = useBill((state) => state.awaitsAuthority);
  return (
    <span role="status" className={styles.wait}>
      {awaitsAuthority && <span className={styles.waitText}>Saved. Waiting for the tax authority to answer…</span>}
    </span>
  );
}

export function RowLine() {
  const styles = useBillLayout();
  const entry = useBillEntry();
  const totalQty = useBill(({ figures }) => figures.totalQty);
  return (
    <div className={styles.rowLine}>
      <Button size="small" appearance="outline" icon={<AddRegular />} onClick={entry.addRow}>
        Add Row
      </Button>
      <span className={styles.totalQty}>
        Total Qty: <b>{formatNum(totalQty)}</b>
      </span>
    </div>
  );
}

export function Attachments() {
  const styles = useBillLayout();
  const { update, kind } = useBillEntry();
  const { number, terms, description, imageName, docName } = useBill(({ draft }) => draft);
  // Picks a file and puts its name into the draft. An empty name, as when nothing was picked,
  // changes nothing, and a failure is told to the user. The tiles call this only while they have
  // no name, so a file must be removed before another takes its place.
  const attach = (kind: 'image' | 'document', field: 'imageName' | 'docName'): void =>
    void notifyWhenFailed(
      pickAttached(kind).then((name) => name && update({ [field]: name })),
      'The file could not be added',
    );
  return (
    // The key closes a text that was still being written when the next bill began.
    <div key={number} className={styles.tiles}>
      <TextAttachmentTile label="Add Terms & Conditions" value={terms} onChange={(text) => update({ terms: text })} />
      {kind.kind === 'doc' && (
        <TextAttachmentTile
          label="Add Description"
          value={description}
          onChange={(text) => update({ description: text })}
        />
      )}
      <AttachmentTile
        label="Add Image"
        value={imageName}
        onPress={() => !imageName && attach('image', 'imageName')}
        onRemove={() => update({ imageName: '' })}
      />
      <AttachmentTile
        label="Add Document"
        value={docName}
        onPress={() => !docName && attach('document', 'docName')}
        onRemove={() => update({ docName: '' })}
      />
    </div>
  );
}
