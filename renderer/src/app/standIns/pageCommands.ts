import { isOwnWindow } from '#device/connection';
import { setPageZoom } from '#kit';
import { acceleratorFromEvent } from '#shared/shortcuts/accelerator';

const ZOOM_STEPS = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2];

let zoom = 1;

function setZoom(next: number | undefined): void {
  zoom = next ?? zoom;
  setPageZoom(zoom);
}

// `execCommand` is deprecated, but nothing else runs the clipboard and undo commands on the field that has the focus.
const edit = (command: string) => (): void => void document.execCommand(command);

async function paste(): Promise<void> {
  document.execCommand('insertText', false, await navigator.clipboard.readText());
}

/** The menu commands that the page runs itself, by id. The host gets all others. */
export const PAGE_COMMANDS: Record<string, () => void | Promise<void>> = {
  'page.undo': edit('undo'),
  'page.redo': edit('redo'),
  'page.cut': edit('cut'),
  'page.copy': edit('copy'),
  'page.paste': paste,
  'page.selectAll': edit('selectAll'),
  'page.resetZoom': () => setZoom(1),
  'page.zoomIn': () => setZoom(ZOOM_STEPS.find((step) => step > zoom)),
  'page.zoomOut': () => setZoom(ZOOM_STEPS.findLast((step) => step < zoom)),
  'page.toggleFullScreen': () => globalThis.api?.window.toggleFullscreen(),
  'page.minimize': () => globalThis.api?.window.minimize(),
  'page.close': () => globalThis.api?.window.close(),
};

const RELOAD_KEYS = ['F5', 'Shift+F5', 'CmdOrCtrl+F5', 'CmdOrCtrl+R', 'CmdOrCtrl+Shift+R'];

const HELD_KEYS = [
  // The browser's task manager, where one click ends a till in the middle of a sale.
  'Shift+Escape',
  // A question whether to show a text cursor. A scan would be typed into that dialog.
  'F7',
  // The page could be saved over the shop's books.
  'CmdOrCtrl+S',
];

/** Keeps the browser's own keys and menu from harming the till. The user's shortcuts stay. */
export function keepBrowserOut(isShortcut: (event: KeyboardEvent) => boolean): () => void {
  const mayReload = import.meta.env.DEV || !isOwnWindow();
  // Reloading a window of the program by mistake would lose the cart.
  const held = [...HELD_KEYS, ...(mayReload ? [] : RELOAD_KEYS)];
  const watchKeys = (event: KeyboardEvent): void => {
    if (!event.key || isShortcut(event)) return;
    const keys = acceleratorFromEvent(event);
    // The browser's own "Actual size" doesn't reset the zoom that the menu has set on the page.
    if (keys === 'CmdOrCtrl+0') setZoom(1);
    if (held.includes(keys)) event.preventDefault();
  };
  const watchMenu = (event: MouseEvent): void => {
    const isText = event.target instanceof HTMLInputElement || event.target instanceof HTMLTextAreaElement;
    if (!isText && getSelection()?.isCollapsed) event.preventDefault();
  };
  addEventListener('keydown', watchKeys, { capture: true });
  addEventListener('contextmenu', watchMenu);
  return () => {
    removeEventListener('keydown', watchKeys, { capture: true });
    removeEventListener('contextmenu', watchMenu);
  };
}
