/*
 * Lets the user replace damaged books by empty ones, after a confirmation. `RestoreBackup` shows
 * it only when the history of the books has failed.
 */
import { useState } from 'react';
import { Button } from '@fluentui/react-components';
import { ConfirmDialog } from '#kit';
import { Caption, Panel, Title } from '#kit/page/cards';
import { startAfresh } from './backups';

/** The way on for a shop whose books are damaged and that has no backup to go back to. */
export function StartAfresh() {
  const [isAsking, setAsking] = useState(false);
  // The button merely opens the dialog. `startAfresh` is passed on as it is, so the dialog
  // receives its promise and with it a failure, such as the error thrown without a host.
  return (
    <Panel>
      <Title>No backup to go back to?</Title>
      <Caption>
        TAVO can start again with empty books. The next sync brings back what was synced before. The damaged books stay
        among the backups, in case somebody can repair them.
      </Caption>
      <div>
        <Button onClick={() => setAsking(true)}>Start with empty books</Button>
      </div>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title="Start with empty books?"
        message="Sales, items and parties that were never synced will be missing. Restore a backup instead if you have one."
        confirmLabel="Start with empty books"
        busyLabel="Starting again…"
        onConfirm={startAfresh}
      />
    </Panel>
  );
}
