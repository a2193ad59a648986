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
import {
  CheckmarkCircleFilled,
  DismissRegular,
  DiamondDismissFilled,
  InfoFilled,
  WarningFilled,
} from '@fluentui/react-icons';
import { registerToastDispatch, type Dispatch } from './notify';
import { toastPlace, useToastPlace } from './toastPlace';

/** The one toaster of a window. */
export const APP_TOASTER_ID = 'tavo-app-toaster';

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
  text: { overflowWrap: 'anywhere' },
});

/** Shows what `notify` is given. One stands in the frame of each window. */
export function ToastHost() {
  const { dispatchToast, dismissToast } = useToastController(APP_TOASTER_ID);
  const styles = useStyles();
  const { position, vertical, horizontal } = useToastPlace();

  useEffect(() => {
    let shown: string[] = [];
    const show: Dispatch = ({ title, body, intent = 'success', until }) => {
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
        {
          toastId,
          intent,
          position: toastPlace().position,
          timeout: until ? -1 : 3000,
          pauseOnHover: false,
          pauseOnWindowBlur: false,
          onStatusChange: (_, { status }) => {
            if (status === 'dismissed') shown = shown.filter((id) => id !== toastId);
          },
        },
      );
      shown.push(toastId);
      const end = (): void => dismissToast(toastId);
      until?.then(end, end);
      for (const oldest of shown.slice(0, -toastPlace().most)) dismissToast(oldest);
    };
    return registerToastDispatch(show);
  }, [dispatchToast, dismissToast, styles]);

  return <Toaster toasterId={APP_TOASTER_ID} position="bottom-end" offset={{ [position]: { horizontal, vertical } }} />;
}
