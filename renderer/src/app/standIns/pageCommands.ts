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

/** The browser asks the page before this only when somebody presses its keys. */
const editAsked = (command: string, inputType: string) => (): void => {
  const asking = new InputEvent('beforeinput', { inputType, bubbles: true, cancelable: true });
  if (document.activeElement?.dispatchEvent(asking)) edit(command)();
};

async function paste(): Promise<void> {
  document.execCommand('insertText', false, await navigator.clipboard.readText());
}

/** The menu commands that the page runs itself, by id. The host gets all others. */
export const PAGE_COMMANDS: Record<string, () => void | Promise<void>> = {
  'page.undo': editAsked('undo', 'historyUndo'),
  'page.redo': editAsked('redo', 'historyRedo'),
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

const ZOOM_KEYS = new Map([
  ['0', 'page.resetZoom'],
  ['+', 'page.zoomIn'],
  ['=', 'page.zoomIn'],
  ['-', 'page.zoomOut'],
  ['_', 'page.zoomOut'],
]);

/** What else an own window's browser does for a key. F7 lets the arrows move a text cursor over the page. */
const HELD_KEYS = ['F7', 'F5', 'Shift+F5', 'CmdOrCtrl+F5', 'CmdOrCtrl+R', 'CmdOrCtrl+Shift+R'];

/**
 * The page zooms instead of the browser, whose zoom the menu couldn't reset, and asks for the full screen, which the program's own
 * windows don't fill by themselves. Loading one of them anew by mistake would lose the cart. The user's shortcuts stay.
 */
export function watchViewKeys(isShortcut: (event: KeyboardEvent) => boolean): () => void {
  const held = isOwnWindow() && !import.meta.env.DEV ? HELD_KEYS : [];
  const watch = (event: KeyboardEvent): void => {
    const { key, ctrlKey, metaKey, altKey } = event;
    if (!key || isShortcut(event)) return;
    if (key === 'F11') return void PAGE_COMMANDS['page.toggleFullScreen']?.();
    const command = (ctrlKey || metaKey) && !altKey && ZOOM_KEYS.get(key);
    if (command) void PAGE_COMMANDS[command]?.();
    if (command || held.includes(acceleratorFromEvent(event))) event.preventDefault();
  };
  const holdWheel = (event: WheelEvent): void => void (event.ctrlKey && event.preventDefault());
  addEventListener('keydown', watch);
  if (isOwnWindow()) addEventListener('wheel', holdWheel, { passive: false });
  return () => {
    removeEventListener('keydown', watch);
    removeEventListener('wheel', holdWheel);
  };
}
