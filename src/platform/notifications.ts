import type { EventEmitter } from 'node:events';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { Message, Variant, sessionBus } from '@jellybrick/dbus-next';
import { asciiJson, forgetOldDesktop, runPowerShell, runScript } from './programs';

export interface Notification {
  title: string;
  body: string;
  silent?: boolean;
}

/** How long the system may take to show a notification. */
const LIMIT_MS = 20_000;

/** Whether the system shows desktop notifications. */
export function isSupported(): boolean {
  if (process.platform === 'win32' || process.platform === 'darwin') return true;
  return (
    Boolean(process.env.DBUS_SESSION_BUS_ADDRESS) || existsSync(join(process.env.XDG_RUNTIME_DIR ?? '/nowhere', 'bus'))
  );
}

/** Answers whether the system took it. The text may hold a code, so no program gets it as an argument. */
export async function notify(notification: Notification, appName: string): Promise<boolean> {
  if (!isSupported()) return false;
  if (process.platform === 'win32') return toast(notification);
  if (process.platform === 'darwin') {
    const script = `(app, { title, body, silent }) => app.displayNotification(body, { withTitle: title, ...(silent ? {} : { soundName: 'default' }) })`;
    return (await runScript(script, notification)) !== undefined;
  }
  await sendOverBus(notification, appName);
  return true;
}

/** Only the user's own programs can listen on the session's bus. */
async function sendOverBus({ title, body, silent = false }: Notification, appName: string): Promise<void> {
  const name = 'org.freedesktop.Notifications';
  const hints = silent ? { 'suppress-sound': new Variant('b', true) } : {};
  const call = new Message({
    destination: name,
    path: '/org/freedesktop/Notifications',
    interface: name,
    member: 'Notify',
    signature: 'susssasa{sv}i',
    body: [appName, 0, '', title, escapeMarkup(body), [], hints, -1],
  });
  const address = process.env.DBUS_SESSION_BUS_ADDRESS;
  forgetOldDesktop();
  if (process.env.DBUS_SESSION_BUS_ADDRESS !== address) throw new Error(`The desktop's bus has ended: ${address}`);
  const bus = sessionBus();
  // The library's types leave out that its connection tells of errors. One that nobody heard would end this process.
  const errors: EventEmitter = bus;
  let limit: NodeJS.Timeout | undefined;
  try {
    await new Promise((done, fail) => {
      limit = setTimeout(() => fail(new Error('Nothing on this desktop shows notifications.')), LIMIT_MS);
      errors.on('error', fail);
      bus.call(call).then(done, fail);
    });
  } finally {
    clearTimeout(limit);
    bus.disconnect();
  }
}

/** Notification servers read the body, but not the title, as markup. */
const escapeMarkup = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

async function toast({ title, body, silent = false }: Notification): Promise<boolean> {
  // Windows shows toasts only of programs that it knows; its PowerShell is one. PowerShell may read its input before the
  // script does, and then has it in $input.
  const script = `
    $given = (@($input) + [Console]::In.ReadToEnd()) -join '' | ConvertFrom-Json
    $manager = [Windows.UI.Notifications.ToastNotificationManager, Windows.UI.Notifications, ContentType = WindowsRuntime]
    $xml = $manager::GetTemplateContent([Windows.UI.Notifications.ToastTemplateType]::ToastText02)
    $texts = $xml.GetElementsByTagName('text')
    $null = $texts.Item(0).AppendChild($xml.CreateTextNode($given.title))
    $null = $texts.Item(1).AppendChild($xml.CreateTextNode($given.body))
    if ($given.silent) {
      $audio = $xml.CreateElement('audio')
      $audio.SetAttribute('silent', 'true')
      $null = $xml.DocumentElement.AppendChild($audio)
    }
    $toast = [Windows.UI.Notifications.ToastNotification, Windows.UI.Notifications, ContentType = WindowsRuntime]::new($xml)
    $manager::CreateToastNotifier('{1AC14E77-02E7-4E5D-B744-2EB1AE5198B7}\\WindowsPowerShell\\v1.0\\powershell.exe').Show($toast)`;
  const { code } = await runPowerShell(script, {}, { input: asciiJson({ title, body, silent }) });
  return code === 0;
}
