import { useEffect } from 'react';
import {
  Button,
  Toast,
  ToastBody,
  ToastTitle,
  Toaster,
  makeStyles,
  tokens,
  useToastController,
} from '@fluentui/react-components';
import { CheckmarkCircleFilled, DismissRegular, DiamondDismissFilled, InfoFilled, WarningFilled } from '@fluentui/react-icons';

/** The one toaster of a window. */
export const APP_TOASTER_ID = 'tavo-app-toaster';

export type ToastIntent = 'success' | 'error' | 'warning' | 'info';

/** What happened, in a few words, with a sentence more if it needs one. */
export interface ToastMessage {
  title: string;
  body?: string;
  /** "success" when absent. */
  intent?: ToastIntent;
}

type Dispatch = (message: ToastMessage) => void;
let dispatch: Dispatch | undefined;

/** Tells the user how an action went. A plain text is the title of a success. Without a toast host the message is dropped. */
export function notify(message: ToastMessage | string): void {
  const toast = typeof message === 'string' ? { title: message } : message;
  for (const listener of [...listeners]) listener(toast);
  dispatch?.(toast);
}

const listeners = new Set<Dispatch>();

/** Hears each message that `notify` is given, until the function it returns is called. */
export function overhearToasts(listener: Dispatch): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Puts a window's toast host behind `notify`, or takes it away. */
export function registerToastDispatch(next: Dispatch | undefined): void {
  dispatch = next;
}

const ICONS = {
  success: <CheckmarkCircleFilled />,
  error: <DiamondDismissFilled />,
  warning: <WarningFilled />,
  info: <InfoFilled />,
};

const useStyles = makeStyles({
  dismiss: { minWidth: 'auto', padding: tokens.spacingHorizontalXXS, marginBlock: `calc(-1 * ${tokens.spacingVerticalXXS})` },
  text: { overflowWrap: 'anywhere' },
});

/** Shows what `notify` is given. One stands in the frame of each window. */
export function ToastHost() {
  const { dispatchToast, dismissToast } = useToastController(APP_TOASTER_ID);
  const styles = useStyles();

  useEffect(() => {
    const show: Dispatch = ({ title, body, intent = 'success' }) => {
      const toastId = crypto.randomUUID();
      const dismiss = (
        <Button
          appearance="transparent"
          size="small"
          className={styles.dismiss}
          icon={<DismissRegular fontSize={16} />}
          aria-label="Dismiss"
          onClick={() => dismissToast(toastId)}
        />
      );
      dispatchToast(
        <Toast>
          <ToastTitle media={ICONS[intent]} action={dismiss} className={styles.text}>
            {title}
          </ToastTitle>
          {body && <ToastBody className={styles.text}>{body}</ToastBody>}
        </Toast>,
        { toastId, intent, position: 'bottom-end', timeout: 3000, pauseOnHover: false, pauseOnWindowBlur: false },
      );
    };
    registerToastDispatch(show);
    return () => {
      if (dispatch === show) registerToastDispatch(undefined);
    };
  }, [dispatchToast, dismissToast, styles]);

  return <Toaster toasterId={APP_TOASTER_ID} position="bottom-end" offset={{ horizontal: 20, vertical: 16 }} />;
}
