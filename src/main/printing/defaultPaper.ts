import { runPowerShell, runProgram } from '#platform/programs';
import type { PageOptions } from '#shared/printing/printers';

type Paper = PageOptions['pageSize'];

/** The paper that the printer takes unless it is told otherwise; undefined when the system doesn't know. */
export async function defaultPaper(deviceName: string): Promise<Paper> {
  try {
    const { output } =
      process.platform === 'win32'
        ? await runPowerShell(READ_PAPER, { PRINT_DEVICE: deviceName })
        : await runProgram('lpoptions', ['-p', deviceName, '-l'], { limit: 5000 });
    return parsePaper(output);
  } catch {
    return undefined;
  }
}

/** Finds the marked choice in a line such as "PageSize/Media Size: A4 *w227h842". A roll is named by its size. */
export function parsePaper(options: string): Paper {
  const name = /^PageSize\/.*\*(\S+)/m.exec(options)?.[1] ?? '';
  const [, widthInPoints, heightInPoints] = /^w([\d.]+)h([\d.]+)/i.exec(name) ?? [];
  if (widthInPoints && heightInPoints)
    return { width: pointsToMicrometres(widthInPoints), height: pointsToMicrometres(heightInPoints) };
  const [, widthInMm, heightInMm] = /^(?:Custom\.|X)?([\d.]+)(?:mm)?[xy]([\d.]+)mm/i.exec(name) ?? [];
  if (widthInMm && heightInMm) return { width: Number(widthInMm) * 1000, height: Number(heightInMm) * 1000 };
  return name || undefined;
}

const pointsToMicrometres = (points: string): number => Math.round((Number(points) / 72) * 25_400);

// Windows counts in hundredths of an inch.
const READ_PAPER = `
  Add-Type -AssemblyName System.Drawing
  $settings = New-Object System.Drawing.Printing.PrinterSettings
  $settings.PrinterName = $env:PRINT_DEVICE
  $paper = $settings.DefaultPageSettings.PaperSize
  $millimetres = { param($length) ($length * 0.254).ToString('0.##', [Globalization.CultureInfo]::InvariantCulture) }
  Write-Output "PageSize/Paper: *$(& $millimetres $paper.Width)x$(& $millimetres $paper.Height)mm"`;
