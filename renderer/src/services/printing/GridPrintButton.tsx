import { useState } from 'react';
import { Button, type ButtonProps } from '@fluentui/react-components';
import { PrintRegular } from '@fluentui/react-icons';
import { Tip } from '#kit';
import { printGridReport, type ReportSection } from './gridReport';
import { PrintOptionsDialog } from './PrintOptionsDialog';

/** The button with which a screen prints the list that it shows. Each use starts from the dialog's defaults. */
export function GridPrintButton({ title, columns, rows, size }: ReportSection & Pick<ButtonProps, 'size'>) {
  const [open, setOpen] = useState(false);
  const [uses, setUses] = useState(0);
  const begin = (): void => {
    setUses(uses + 1);
    setOpen(true);
  };
  return (
    <>
      <Tip content="Print this list" relationship="description">
        <Button
          appearance="subtle"
          size={size}
          icon={<PrintRegular />}
          aria-label="Print"
          data-tour="grid-print"
          onClick={begin}
        />
      </Tip>
      {uses > 0 && (
        <PrintOptionsDialog
          key={uses}
          open={open}
          onOpenChange={setOpen}
          title={title}
          columns={columns}
          rows={rows}
          onSubmit={(options) => printGridReport(title, columns, rows, options)}
        />
      )}
    </>
  );
}
