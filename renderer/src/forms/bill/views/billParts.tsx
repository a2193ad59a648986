import { Button, tokens } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { formatNum, chargedRs } from '#data/books';
import { FileAttachmentTile, TONES, TextAttachmentTile } from '#kit';
import { useBillLayout } from './layout';
import { useBill, useBillEntry } from './useBill';

/** Stands after the label of a box that must be filled in. */
export const RequiredMark = () => (
  <span style={{ color: TONES.red, marginInlineStart: tokens.spacingHorizontalXS }} aria-hidden>
    *
  </span>
);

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
      <FileAttachmentTile
        label="Add Image"
        accept="image/*"
        fileName={imageName}
        onPick={(name) => update({ imageName: name })}
        onClear={() => update({ imageName: '' })}
      />
      <FileAttachmentTile
        label="Add Document"
        accept=".pdf,.doc,.docx,.xls,.xlsx"
        fileName={docName}
        onPick={(name) => update({ docName: name })}
        onClear={() => update({ docName: '' })}
      />
    </div>
  );
}
