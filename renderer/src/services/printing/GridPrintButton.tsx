import { useState } from 'react';
import { Button, type ButtonProps } from '@fluentui/react-components';
import { PrintRegular } from '@fluentui/react-icons';
import { Tip, type GridContent } from '#kit';
import { PrintOptionsDialog } from './PrintOptionsDialog';

/** The button with which a screen prints the list that it shows. Each use starts from the dialog's defaults. */
export function GridPrintButton({ size, ...list }: GridContent & Pick<ButtonProps, 'size'>) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <Tip content="Print this list" relationship="description">
        <Button
          appearance="subtle"
          size={size}
          icon={<PrintRegular />}
          aria-label="Print"
          data-tour="grid-print"
          onClick={() => setOpen(true)}
        />
      </Tip>
      {open && <PrintOptionsDialog {...list} open onOpenChange={setOpen} />}
    </>
  );
}
