/*
 * Lets the user add the demonstration records after confirming a dialog. The button opens the
 * dialog, confirming runs `insert`, and the resulting counts become a toast. Nothing here prevents
 * a second run, which is why both texts warn that records are added again.
 */
import { Button } from '@fluentui/react-components';
import { DatabaseRegular } from '@fluentui/react-icons';
import { ConfirmDialog, SettingRow, notify, useTarget, notifyWhenFailed } from '#kit';
import { Card } from '../parts/layout';
import { insertSampleData, sampleDataNotice } from './insertSampleData';

export function SampleDataCard() {
  const question = useTarget();
  return (
    <Card title="Sample Data">
      <SettingRow
        label="Insert Sample Data into DB"
        sub="Populate the database with demo items, parties, invoices, expenses and accounts to explore the app. Adds new records each time you run it."
      >
        <Button appearance="outline" icon={<DatabaseRegular />} onClick={() => question.show()}>
          Insert Sample Data
        </Button>
      </SettingRow>
      <ConfirmDialog
        {...question.dialog}
        icon="none"
        danger={false}
        title="Insert sample data?"
        message="This adds a set of demo records — items, customers, suppliers, sale/purchase documents, expenses, bank and cash entries, a loan and cheques — directly into your database. Running it more than once appends another set. Use it on a test or fresh install, not on real business data."
        confirmLabel="Insert Sample Data"
        busyLabel="Inserting…"
        onConfirm={() => notifyWhenFailed(insert(), 'Could not insert sample data')}
      />
    </Card>
  );
}

/**
 * Single refused records do not reject; they are counted, and the notice turns into a warning.
 * Only an error that ends the whole run reaches the "Could not insert" message.
 */
const insert = async (): Promise<void> => notify(sampleDataNotice(await insertSampleData()));
