import { useEffect, useState } from 'react';
import { usePermissions } from '#data/rights/usePermissions';
import { connectionState, loadCode } from '#device/connection';
import { notify } from '#kit';
import { followMissingReceipts } from '#forms/storedDocuments/missingReceipts';
import { useKeyboardShortcut } from '#services/shortcuts/useShortcuts';
import { ShortcutHelp } from './ShortcutHelp';

const NOT_OPENED = {
  title: 'The cash drawer did not open',
  body: 'The connection to TAVO was lost. Try again when it is back.',
  intent: 'error',
} as const;

/** The shortcuts and menu commands that work in every window, whatever page it shows. */
export function WindowCommands() {
  const [isHelpOpen, setHelpOpen] = useState(false);
  const { canForNavKey } = usePermissions();
  useEffect(followMissingReceipts, []);
  const showHelp = (): void => setHelpOpen(true);
  useKeyboardShortcut('system.help', showHelp, { inDialog: showHelp });
  useKeyboardShortcut('device.openCashDrawer', () => {
    if (!canForNavKey('tavo'))
      return notify({ title: 'Your role may not open the cash drawer', body: 'Ask the owner.', intent: 'warning' });
    // A drawer that opened an hour later would find nobody at the till.
    if (connectionState() === 'lost') return notify(NOT_OPENED);
    void loadCode(() => import('#services/printing/cashDrawer')).then(({ openCashDrawer }) => openCashDrawer());
  });
  return <ShortcutHelp open={isHelpOpen} onOpenChange={setHelpOpen} />;
}
