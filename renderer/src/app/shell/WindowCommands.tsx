import { useEffect, useState } from 'react';
import { usePermissions } from '#data/rights/usePermissions';
import { loadCode } from '#device/connection';
import { notify } from '#kit';
import { followMissingReceipts } from '#forms/storedDocuments/missingReceipts';
import { useKeyboardShortcut } from '#services/shortcuts/useShortcuts';
import { ShortcutHelp } from './ShortcutHelp';

/** The shortcuts and menu commands that work in every window, whatever page it shows. */
export function WindowCommands() {
  const [isHelpOpen, setHelpOpen] = useState(false);
  const { canForNavKey } = usePermissions();
  useEffect(followMissingReceipts, []);
  useKeyboardShortcut('system.help', () => setHelpOpen(true));
  useKeyboardShortcut('device.openCashDrawer', () => {
    if (!canForNavKey('tavo'))
      return notify({ title: 'Your role may not open the cash drawer', body: 'Ask the owner.', intent: 'warning' });
    void loadCode(() => import('#services/printing/cashDrawer')).then(({ openCashDrawer }) => openCashDrawer());
  });
  return <ShortcutHelp open={isHelpOpen} onOpenChange={setHelpOpen} />;
}
