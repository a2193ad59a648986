import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { findProgram, runPowerShell, runProgram, runScript } from './programs';

export interface Notification {
  title: string;
  body: string;
  silent?: boolean;
}

/** Whether the system shows desktop notifications. */
export function isSupported(): boolean {
  if (process.platform === 'win32' || process.platform === 'darwin') return true;
  const hasBus =
    Boolean(process.env.DBUS_SESSION_BUS_ADDRESS) || existsSync(join(process.env.XDG_RUNTIME_DIR ?? '/nowhere', 'bus'));
  return hasBus && findProgram('notify-send') !== undefined;
}

/** Answers whether the system took the notification. `appName` is the program's name as people know it. */
export async function notify({ title, body, silent = false }: Notification, appName: string): Promise<boolean> {
  if (!isSupported()) return false;
  if (process.platform === 'win32') return toast(title, body, silent);
  if (process.platform === 'darwin') {
    const script = `(app, { title, body, silent }) => app.displayNotification(body, { withTitle: title, ...(silent ? {} : { soundName: 'default' }) })`;
    return (await runScript(script, { title, body, silent })) !== undefined;
  }
  const sound = silent ? ['--hint=boolean:suppress-sound:true'] : [];
  const { code } = await runProgram('notify-send', [
    `--app-name=${appName}`,
    ...sound,
    '--',
    title,
    escapeMarkup(body),
  ]);
  return code === 0;
}

/** Notification servers read the body, but not the title, as markup. */
const escapeMarkup = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

async function toast(title: string, body: string, silent: boolean): Promise<boolean> {
  // Windows shows toasts only of programs that it knows; its PowerShell is one.
  const script = `
    $manager = [Windows.UI.Notifications.ToastNotificationManager, Windows.UI.Notifications, ContentType = WindowsRuntime]
    $xml = $manager::GetTemplateContent([Windows.UI.Notifications.ToastTemplateType]::ToastText02)
    $texts = $xml.GetElementsByTagName('text')
    $null = $texts.Item(0).AppendChild($xml.CreateTextNode($env:TOAST_TITLE))
    $null = $texts.Item(1).AppendChild($xml.CreateTextNode($env:TOAST_BODY))
    if ($env:TOAST_SILENT -eq 'yes') {
      $audio = $xml.CreateElement('audio')
      $audio.SetAttribute('silent', 'true')
      $null = $xml.DocumentElement.AppendChild($audio)
    }
    $toast = [Windows.UI.Notifications.ToastNotification, Windows.UI.Notifications, ContentType = WindowsRuntime]::new($xml)
    $manager::CreateToastNotifier('{1AC14E77-02E7-4E5D-B744-2EB1AE5198B7}\\WindowsPowerShell\\v1.0\\powershell.exe').Show($toast)`;
  const { code } = await runPowerShell(script, {
    TOAST_TITLE: title,
    TOAST_BODY: body,
    TOAST_SILENT: silent ? 'yes' : 'no',
  });
  return code === 0;
}
