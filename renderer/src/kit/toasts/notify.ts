import { Listeners } from '#basics/listeners';
// Separate from the toasts themselves, so that code without a screen can notify the user without loading any controls.

export type ToastIntent = 'success' | 'error' | 'warning' | 'info';

/** A few words on what happened, with a sentence more if it needs one. */
export interface ToastMessage {
  title: string;
  body?: string;
  /** "success" when absent. */
  intent?: ToastIntent;
  /** It shows for as long as this lasts, instead of a few seconds. */
  until?: Promise<unknown>;
  /** A button below the text. The toast closes when it is pressed. */
  action?: { label: string; run: () => void };
  /** Runs when the user closes the toast. */
  onDismiss?: () => void;
}

export type Dispatch = (message: ToastMessage) => void;
let dispatch: Dispatch | undefined;

/** Tells the user how an action went. A plain text is the title of a success. */
export function notify(message: ToastMessage | string): void {
  const toast = typeof message === 'string' ? { title: message } : message;
  listeners.tell(toast);
  dispatch?.(toast);
}

/** Waits for a write and answers whether it was done. A toast says so; a refused write has shown its own error. */
export async function notifyWhenDone(write: Promise<boolean>, success: ToastMessage | string): Promise<boolean> {
  const isDone = await write;
  if (isDone) notify(success);
  return isDone;
}

const listeners = new Listeners<ToastMessage>();

/** Calls `listener` with each message that `notify` is given, until the function it returns is called. */
export const overhearToasts = listeners.add;

/** Sends the messages of `notify` to a window's toast host, until the function it returns is called. */
export function registerToastDispatch(next: Dispatch): () => void {
  dispatch = next;
  return () => {
    if (dispatch === next) dispatch = undefined;
  };
}
