/*
 * Sends bytes to an operating system printer without rendering them, by a PowerShell script on
 * Windows and by lp elsewhere. Both ways give an outcome with an exit code, and any code but 0
 * becomes an error with the program's own message.
 */
import { randomInt } from 'node:crypto';
import { rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runLp, runPrintScript } from '#platform/printers';
import type { Outcome } from '#platform/programs';

/** Hands bytes to a printer of the system, which passes them on as they are. */
export async function printRawBytesToOsPrinter(printerName: string, bytes: Uint8Array): Promise<void> {
  if (!printerName) throw new Error('printRawBytesToOsPrinter() requires an OS printer name');
  const { code, errors } = await (process.platform === 'win32'
    ? printViaWindowsSpooler(printerName, bytes)
    : printViaLp(printerName, bytes));
  if (code !== 0) throw new Error(`Raw print to "${printerName}" failed: ${errors.trim() || `exit code ${code}`}`);
}

const printViaLp = (printerName: string, bytes: Uint8Array): Promise<Outcome> => runLp(printerName, ['raw'], bytes);

async function printViaWindowsSpooler(printerName: string, bytes: Uint8Array): Promise<Outcome> {
  const file = join(tmpdir(), `tavo-escpos-${Date.now()}-${randomInt(1_000_000)}.bin`);
  try {
    // The wx flag makes writing fail if the name is already taken, instead of overwriting that
    // file.
    await writeFile(file, bytes, { mode: 0o600, flag: 'wx' });
    // The await is needed: without it, the file would be removed while the script still had to
    // read it. Name and path travel as environment variables, so quotes in them can't break the
    // script.
    return await runPrintScript(SPOOL, { PRINT_FILE: file, PRINT_DEVICE: printerName });
  } finally {
    await rm(file, { force: true }).catch(() => undefined);
  }
}

const SPOOL = `
  Add-Type -AssemblyName System.Printing
  $queue = (New-Object System.Printing.LocalPrintServer).GetPrintQueue($env:PRINT_DEVICE)
  $job = $queue.AddJob('TAVO Receipt')
  $bytes = [IO.File]::ReadAllBytes($env:PRINT_FILE)
  $job.JobStream.Write($bytes, 0, $bytes.Length)
  $job.JobStream.Close()`;
