/*
 * Fixes the order, the headings and the captions under which shortcuts are shown, and ties each
 * heading to the binding categories that belong there.
 */
import type { ShortcutCategory } from '#shared/shortcuts/shortcuts';

/** How the shortcuts are listed for people. */
export const SHORTCUT_GROUPS: readonly {
  title: string;
  caption: string;
  /**
   * One group may gather several categories, as the second does with `sale` and `device`.
   */
  categories: readonly ShortcutCategory[];
}[] = [
  {
    title: 'Navigation Shortcuts',
    caption: 'Jump straight to any menu in the sidebar without touching the mouse.',
    categories: ['navigation'],
  },
  {
    title: 'Sale & Checkout Shortcuts',
    caption: 'Used on the TAVO / Add Sale screen — focus item search, apply discount, save, void, print.',
    categories: ['sale', 'device'],
  },
  { title: 'System Shortcuts', caption: 'Available anywhere in the app.', categories: ['system'] },
];
