import { lookup } from 'node:dns/promises';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { codeOf } from '#basics/errors';
import { answersAt, isHere } from './connectionTable';
import { listCupsPrinters, type CupsPrinter } from './cups';
import { findProgram, runPowerShell, runProgram, type Outcome } from './programs';

/** A print service that works lists its printers at once. People wait for the list. */
const LIST_LIMIT_MS = 5000;
/** Windows draws each page of a job before this ends. */
const PRINT_LIMIT_MS = 120_000;

/** On a Mac these programs speak the Mac's language, unless both of the latter are set. */
const IN_ENGLISH = { LC_ALL: 'C', LANG: 'C', SOFTWARE: '' };

/** A printer that the system has set up. */
interface SystemPrinter {
  name: string;
  displayName: string;
  isDefault: boolean;
  /** 0 means ready. */
  status: number;
}

/** In micrometres. */
export interface PaperSize {
  width: number;
  height: number;
}

/** The paper size as the printer needs it. A size that is wider than high already isn't turned again. */
export function turnedFor(landscape: boolean, { width, height }: PaperSize): PaperSize {
  return landscape && width < height ? { width: height, height: width } : { width, height };
}

/** The system's printers; none where it has no printing at all. */
export async function listSystemPrinters(): Promise<SystemPrinter[]> {
  if (process.platform === 'win32') return listWindowsPrinters();
  const { printers, byDefault } = await askCups();
  return printers.map(({ name, state }) => ({
    name,
    // Any user can give two printers each other's descriptions.
    displayName: name,
    isDefault: name === byDefault,
    status: state === READY ? 0 : state,
  }));
}

/** The names of those that are plugged in by USB. */
export async function listUsbPrinters(): Promise<string[]> {
  if (process.platform === 'win32') {
    const script = `Get-CimInstance Win32_Printer | Where-Object PortName -like 'USB*' | ForEach-Object Name`;
    const { output } = await runPrintScript(script);
    return output.split(/\r?\n/).filter(Boolean);
  }
  const { printers } = await askCups();
  return printers.filter(({ device }) => device.startsWith('usb:')).map(({ name }) => name);
}

/**
 * The printers of CUPS, which every system but Windows prints with; none where it isn't installed or doesn't run. One that is
 * there only for a while doesn't count: another user may have added it in place of the shop's, and nothing tells.
 */
async function askCups(): Promise<{ printers: CupsPrinter[]; byDefault?: string }> {
  if (!findProgram('lpstat')) return { printers: [] };
  const asked = runProgram('lpstat', ['-H', '-d'], { env: IN_ENGLISH, limit: LIST_LIMIT_MS });
  const { output } = await asked.catch(explainSilence);
  // Where CUPS listens comes first.
  const [server = ''] = output.split('\n');
  // While CUPS is off, another user's program may take its port.
  if (!server.startsWith('/') && !(await leadsToOwn(`http://${server}`))) return { printers: [] };
  const printers = await listCupsPrinters(server, LIST_LIMIT_MS).catch((cause: unknown) =>
    ['ENOENT', 'ECONNREFUSED'].includes(codeOf(cause)) ? [] : explainSilence(cause),
  );
  return {
    printers: printers.filter(({ isTemporary }) => !isTemporary),
    byDefault: /^system default destination: (\S+)$/m.exec(output)?.[1],
  };
}

const [READY, PAUSED] = [3, 5];

/** Sends a PDF to a printer as it is, without scaling. Without a paper size the printer's own default applies. */
export async function printPdf(pdf: Uint8Array, deviceName: string, paper?: PaperSize): Promise<void> {
  const { code, errors } = await (process.platform === 'win32'
    ? printOnWindows(pdf, deviceName)
    : printWithLp(pdf, deviceName, paper));
  if (code === 0) return;
  const reason = errors.trim().replace(/^lp: (Error - )?|\.$/g, '') || 'Print failed';
  throw new Error(
    `${reason}. Check that the printer "${deviceName}" is set up on this computer and switched on, or choose another one.`,
  );
}

function printWithLp(pdf: Uint8Array, deviceName: string, paper: PaperSize | undefined): Promise<Outcome> {
  const millimetres = (length: number): string => String(Math.round(length / 10) / 100);
  const media = paper ? [`media=Custom.${millimetres(paper.width)}x${millimetres(paper.height)}mm`] : [];
  return runLp(deviceName, ['print-scaling=none', ...media], pdf);
}

/** Hands a job to a printer by way of CUPS. */
export async function runLp(deviceName: string, options: readonly string[], job: Uint8Array): Promise<Outcome> {
  if (!findProgram('lp'))
    throw new Error('This computer has no printing system. Install CUPS, then add the printer to it.');
  const { printers } = await askCups();
  const printer = printers.find(({ name }) => name === deviceName);
  if (!printer)
    throw new Error(
      `The printer "${deviceName}" isn't set up on this computer, or only for a while. Add it in the computer's printer settings, or choose another one.`,
    );
  // CUPS pauses a printer that has failed, and goes on taking jobs for it without a word.
  if (printer.state === PAUSED)
    throw new Error(
      `This computer has paused the printer "${deviceName}". Resume it in the computer's printer settings, then print again.`,
    );
  const areOwn = await Promise.all(withMembers(deviceName, printers).map(({ device }) => leadsToOwn(device)));
  if (areOwn.includes(false))
    throw new Error(`The printer "${deviceName}" isn't there. Switch it on, then print again.`);
  const asked = ['-d', deviceName, ...options.flatMap((option) => ['-o', option]), '-'];
  return runProgram('lp', asked, { input: job }).catch(explainSilence);
}

/** A printer, and if it is a class, those that this hands its jobs to. */
function withMembers(deviceName: string, printers: CupsPrinter[]): CupsPrinter[] {
  const members = printers.find(({ name }) => name === deviceName)?.members;
  return members ? printers.filter(({ name }) => name === deviceName || members.includes(name)) : [];
}

const PORTS: Record<string, number> = {
  'ipp:': 631,
  'ipps:': 631,
  'http:': 80,
  'https:': 443,
  'socket:': 9100,
  'lpd:': 515,
};

/** CUPS has a way of its own to write those of IPv6: "[v1.fe80::1+eth0]". */
const ADDRESS = /^(\w+:)\/\/(?:[^/@]*@)?(?:\[(?:v1\.)?([^\]]*)\]|([^/:?]*))(?::(\d+))?/;

/** Some printers are a program of this computer, also many with a USB plug. While that is closed, another user's may take its port. */
async function leadsToOwn(device: string): Promise<boolean> {
  // What tries again when a printer fails stands before its address, as in "beh:/1/3/5/socket://printer".
  const address = device.slice(device.lastIndexOf('/', device.indexOf('://')) + 1);
  const [, protocol = '', ipv6, name = '', port] = ADDRESS.exec(address) ?? [];
  const usual = PORTS[protocol.toLowerCase()];
  if (!usual) return true;
  const host = (ipv6 ?? name)
    .replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
    .replace('+', '%');
  const found = await lookup(host, { all: true }).catch(() => []);
  const areHere = await Promise.all(found.map((one) => isHere(one.address)));
  return !areHere.includes(true) || answersAt({ host, port: Number(port) || usual }, LIST_LIMIT_MS);
}

/** A script that uses a printer of Windows. */
export const runPrintScript: typeof runPowerShell = (...script) => runPowerShell(...script).catch(explainSilence);

function explainSilence(cause: unknown): never {
  throw new Error("This computer's print service doesn't answer. Restart the computer, then try again.", { cause });
}

async function listWindowsPrinters(): Promise<SystemPrinter[]> {
  const script = `@(Get-CimInstance Win32_Printer | ForEach-Object { @{
    name = $_.Name; displayName = $_.Name; isDefault = $_.Default; status = $(if ($_.WorkOffline) { 128 } else { [int]$_.PrinterState })
  } }) | ConvertTo-Json`;
  const { code, output, errors } = await runPrintScript(script);
  if (code !== 0) throw new Error(`Windows doesn't list its printers: ${errors.trim()}`);
  return output.trim() ? ([JSON.parse(output)].flat() as SystemPrinter[]) : [];
}

/** Windows prints no PDF by itself, but it can draw one, page by page. */
async function printOnWindows(pdf: Uint8Array, deviceName: string): Promise<Outcome> {
  const folder = await mkdtemp(join(tmpdir(), 'print-'));
  try {
    const file = join(folder, 'pages.pdf');
    await writeFile(file, pdf, { mode: 0o600 });
    return await runPrintScript(DRAW_PDF, { PRINT_FILE: file, PRINT_DEVICE: deviceName }, { limit: PRINT_LIMIT_MS });
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

// Sizes are in 1/96 inch in the PDF's pages and in 1/100 inch on the printer.
const DRAW_PDF = `
  Add-Type -AssemblyName System.Drawing
  Add-Type -AssemblyName System.Runtime.WindowsRuntime
  $null = [Windows.Storage.StorageFile, Windows.Storage, ContentType = WindowsRuntime]
  $null = [Windows.Data.Pdf.PdfDocument, Windows.Data.Pdf, ContentType = WindowsRuntime]
  $null = [Windows.Storage.Streams.InMemoryRandomAccessStream, Windows.Storage.Streams, ContentType = WindowsRuntime]
  $asTask = [System.WindowsRuntimeSystemExtensions].GetMethods() | Where-Object { $_.Name -eq 'AsTask' -and $_.GetParameters().Count -eq 1 }
  $forResult = $asTask | Where-Object { $_.GetParameters()[0].ParameterType.Name -eq 'IAsyncOperation\`1' } | Select-Object -First 1
  $forAction = $asTask | Where-Object { $_.GetParameters()[0].ParameterType.Name -eq 'IAsyncAction' } | Select-Object -First 1
  function Get-Result($operation, $type) { $task = $forResult.MakeGenericMethod($type).Invoke($null, @($operation)); $task.Wait(); $task.Result }

  $file = Get-Result ([Windows.Storage.StorageFile]::GetFileFromPathAsync($env:PRINT_FILE)) ([Windows.Storage.StorageFile])
  $pdf = Get-Result ([Windows.Data.Pdf.PdfDocument]::LoadFromFileAsync($file)) ([Windows.Data.Pdf.PdfDocument])
  $job = New-Object System.Drawing.Printing.PrintDocument
  $job.PrinterSettings.PrinterName = $env:PRINT_DEVICE
  if (-not $job.PrinterSettings.IsValid) { [Console]::Error.Write('There is no printer of this name.'); exit 1 }
  $job.PrintController = New-Object System.Drawing.Printing.StandardPrintController
  $script:number = 0
  $job.add_QueryPageSettings({ param($sender, $e)
    $size = $pdf.GetPage($script:number).Size
    $short = [int]([Math]::Min($size.Width, $size.Height) / 0.96)
    $long = [int]([Math]::Max($size.Width, $size.Height) / 0.96)
    $known = $job.PrinterSettings.PaperSizes | Where-Object { [Math]::Abs($_.Width - $short) -le 4 -and [Math]::Abs($_.Height - $long) -le 4 } | Select-Object -First 1
    $e.PageSettings.PaperSize = $(if ($known) { $known } else { New-Object System.Drawing.Printing.PaperSize('Page', $short, $long) })
    $e.PageSettings.Landscape = $size.Width -gt $size.Height
  })
  $job.add_PrintPage({ param($sender, $e)
    $page = $pdf.GetPage($script:number)
    $options = New-Object Windows.Data.Pdf.PdfPageRenderOptions
    $options.DestinationWidth = [uint32]($page.Size.Width / 96 * [Math]::Min(600, $e.Graphics.DpiX))
    $stream = New-Object Windows.Storage.Streams.InMemoryRandomAccessStream
    $forAction.Invoke($null, @($page.RenderToStreamAsync($stream, $options))).Wait()
    $image = [System.Drawing.Image]::FromStream([System.IO.WindowsRuntimeStreamExtensions]::AsStreamForRead($stream))
    $e.Graphics.DrawImage($image, -$e.PageSettings.HardMarginX, -$e.PageSettings.HardMarginY, [single]($page.Size.Width / 0.96), [single]($page.Size.Height / 0.96))
    $image.Dispose()
    $script:number++
    $e.HasMorePages = $script:number -lt $pdf.PageCount
  })
  $job.Print()`;
