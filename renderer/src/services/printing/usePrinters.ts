import { useEffect, useRef, useState } from 'react';

interface PrinterList<Printer> {
  printers: readonly Printer[];
  /** Chosen unless the user takes another one; null means none of them. */
  byDefault: string | null;
}

/**
 * The printers that a dialog offers, read anew at each opening. A page is always `open`. `read` may give a first list
 * while it waits for more. Where the printers can't be read, the list and the choice stay as they were.
 */
export function usePrinters<Printer extends { name: string }>(
  open: boolean,
  read: () => AsyncIterable<PrinterList<Printer>>,
) {
  const [printers, setPrinters] = useState<readonly Printer[]>([]);
  const [deviceName, setDeviceName] = useState<string | null>(null);
  const isPicked = useRef(false);

  useEffect(() => {
    if (!open) return undefined;
    let isOpen = true;
    isPicked.current = false;
    const show = ({ printers: found, byDefault }: PrinterList<Printer>): void => {
      if (!isOpen) return;
      setPrinters(found);
      // Listing the printers can take a while, and the user may have picked one of the last list by then.
      const isKept = (name: string | null) =>
        isPicked.current && (name === null || found.some((printer) => printer.name === name));
      setDeviceName((name) => (isKept(name) ? name : byDefault));
    };
    const showAll = async (): Promise<void> => {
      for await (const list of read()) show(list);
    };
    showAll().catch(() => undefined);
    return () => {
      isOpen = false;
    };
  }, [open, read]);

  const choose = (name: string | null): void => {
    isPicked.current = true;
    setDeviceName(name);
  };
  return { printers, deviceName, choose };
}
