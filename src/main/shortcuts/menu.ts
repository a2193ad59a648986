/*
 * Turns the list of shortcuts into the application menu, as plain data. `buildMenu` keeps the
 * bindings that are marked for the menu, takes the categories from them and has `submenu` fill an
 * entry for each, between fixed entries whose ids the page handles.
 */
import type { MenuEntry } from '#bridge/channels';
import type { ShortcutBinding, ShortcutCategory } from '#shared/shortcuts/shortcuts';

/**
 * Both fixed menus that use it hold this same object, so changing it in place would show in both.
 */
const SEPARATOR: MenuEntry = { label: '', separator: true };

// The usual commands of desktop programs. The page runs those whose id begins with "page." itself.
const EDIT: MenuEntry = {
  label: 'Edit',
  submenu: [
    { label: 'Undo', id: 'page.undo', accelerator: 'CmdOrCtrl+Z' },
    { label: 'Redo', id: 'page.redo', accelerator: 'CmdOrCtrl+Shift+Z' },
    SEPARATOR,
    { label: 'Cut', id: 'page.cut', accelerator: 'CmdOrCtrl+X' },
    { label: 'Copy', id: 'page.copy', accelerator: 'CmdOrCtrl+C' },
    { label: 'Paste', id: 'page.paste', accelerator: 'CmdOrCtrl+V' },
    { label: 'Select All', id: 'page.selectAll', accelerator: 'CmdOrCtrl+A' },
  ],
};
const VIEW: MenuEntry = {
  label: 'View',
  submenu: [
    { label: 'Actual Size', id: 'page.resetZoom', accelerator: 'CmdOrCtrl+0' },
    { label: 'Zoom In', id: 'page.zoomIn', accelerator: 'CmdOrCtrl+Plus' },
    { label: 'Zoom Out', id: 'page.zoomOut', accelerator: 'CmdOrCtrl+-' },
    SEPARATOR,
    { label: 'Toggle Full Screen', id: 'page.toggleFullScreen', accelerator: 'F11' },
  ],
};
const WINDOW: MenuEntry = {
  label: 'Window',
  submenu: [
    { label: 'Minimize', id: 'page.minimize' },
    { label: 'Close', id: 'page.close' },
  ],
};

/** The application menu: a submenu for each category of shortcuts, between the usual ones. */
export function buildMenu(bindings: readonly ShortcutBinding[]): MenuEntry[] {
  const shown = bindings.filter((binding) => binding.menu);
  // A Set keeps the order of first appearance, so the order of the bindings decides that of the
  // submenus. A category with nothing to show gets no submenu.
  const categories = [...new Set(shown.map((binding) => binding.category))];
  return [EDIT, ...categories.map((category) => submenu(category, shown)), VIEW, WINDOW];
}

/**
 * Expects bindings already filtered for the menu. One without an accelerator gets no such key at
 * all, rather than an undefined one.
 */
function submenu(category: ShortcutCategory, bindings: readonly ShortcutBinding[]): MenuEntry {
  return {
    label: category.charAt(0).toUpperCase() + category.slice(1),
    submenu: bindings
      .filter((binding) => binding.category === category)
      .map(({ id, label, accelerator }) => ({ id, label, ...(accelerator && { accelerator }) })),
  };
}
