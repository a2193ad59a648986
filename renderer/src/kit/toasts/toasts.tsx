import { useEffect } from 'react';
import {
  Button,
  Toast,
  ToastBody,
  ToastFooter,
  ToastTitle,
  Toaster,
  makeStyles,
  mergeClasses,
  tokens,
  useToastController,
} from '@fluentui/react-components';
import {
  CheckmarkCircleFilled,
  DismissRegular,
  DiamondDismissFilled,
  InfoFilled,
  WarningFilled,
} from '@fluentui/react-icons';
import { windowUpTo } from '../window/layout';
import { toastsToRemove, mustBeRead } from './crowding';
import { returnFocus } from './focusBefore';
import { registerToastDispatch, type Dispatch, type ToastMessage } from './notify';
import { markAsStaying } from './underToasts';
import { WIDTH_BESIDE_TILES, WIDTH_BESIDE_WORK, toastPlace, useToastPlace } from './toastPlace';

/** The one toaster of a window. */
const APP_TOASTER_ID = 'tavo-app-toaster';

const ICONS = {
  success: <CheckmarkCircleFilled />,
  error: <DiamondDismissFilled />,
  warning: <WarningFilled />,
  info: <InfoFilled />,
};

const useStyles = makeStyles({
  dismiss: {
    minWidth: 'auto',
    padding: tokens.spacingHorizontalXXS,
    marginBlock: `calc(-1 * ${tokens.spacingVerticalXXS})`,
  },
  // On a phone a toast has the same margin on both sides.
  toaster: { [windowUpTo(480)]: { width: 'calc(100cqi - 24px)' } },
  corner: {},
  besideWork: { width: `${WIDTH_BESIDE_WORK}px`, maxWidth: 'calc(100cqi - 24px)' },
  besideTiles: { width: `${WIDTH_BESIDE_TILES}px` },
  low: { paddingBlock: tokens.spacingVerticalS },
  lowBody: { paddingTop: 0 },
  // In several lines, a success with a long name in it would cover the page's content.
  oneLine: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  // However much it says, its buttons stay on the screen.
  text: { overflowWrap: 'anywhere', maxHeight: '30vh', overflowY: 'auto' },
});

const staysAndReturnsFocus = (toast: HTMLElement | null) => {
  const ends = [markAsStaying(toast), returnFocus(toast)];
  return () => ends.forEach((end) => end?.());
};

/** Shows what `notify` is given. One stands in the frame of each window. */
export function ToastHost() {
  const { dispatchToast, dismissToast } = useToastController(APP_TOASTER_ID);
  const styles = useStyles();
  const { kind, vertical, horizontal } = useToastPlace();

  useEffect(() => {
    let shown: (ToastMessage & { toastId: string })[] = [];
    const show: Dispatch = (message) => {
      const { title, body, intent = 'success', until, action, onDismiss } = message;
      const isLow = toastPlace().kind !== 'corner';
      const isCut = isLow && !mustBeRead(message);
      const toastId = crypto.randomUUID();
      const dismiss = (
        <Button
          appearance="transparent"
          size="small"
          className={styles.dismiss}
          icon={<DismissRegular fontSize={16} />}
          aria-label="Dismiss"
          onClick={() => {
            dismissToast(toastId);
            onDismiss?.();
          }}
        />
      );
      dispatchToast(
        <Toast
          ref={until ? staysAndReturnsFocus : returnFocus}
          className={mergeClasses(isLow && styles.low)}
          // The focus stays where the work goes on, since a toast would take it along when it goes.
          onMouseDown={(event) => event.preventDefault()}
        >
          <ToastTitle media={ICONS[intent]} action={dismiss} className={styles.text}>
            {title}
          </ToastTitle>
          {body && (
            <ToastBody className={mergeClasses(styles.text, isLow && styles.lowBody, isCut && styles.oneLine)}>
              {body}
            </ToastBody>
          )}
          {action && (
            <ToastFooter>
              <Button
                size="small"
                onClick={() => {
                  dismissToast(toastId);
                  action.run();
                }}
              >
                {action.label}
              </Button>
            </ToastFooter>
          )}
        </Toast>,
        {
          toastId,
          intent,
          timeout: until ? -1 : 3000,
          pauseOnHover: false,
          pauseOnWindowBlur: false,
          onStatusChange: (_, { status }) => {
            // A toast that is removed before its time is up only tells that it has been unmounted.
            if (status === 'dismissed' || status === 'unmounted')
              shown = shown.filter((toast) => toast.toastId !== toastId);
          },
        },
      );
      shown.push({ ...message, toastId });
      const end = (): void => dismissToast(toastId);
      until?.then(end, end);
      for (const early of toastsToRemove(shown, toastPlace().most)) dismissToast(early.toastId);
    };
    return registerToastDispatch(show);
  }, [dispatchToast, dismissToast, styles]);

  return (
    <Toaster
      toasterId={APP_TOASTER_ID}
      position="bottom-end"
      className={mergeClasses(styles[kind], styles.toaster)}
      offset={{ horizontal, vertical }}
    />
  );
}
