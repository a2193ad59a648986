/*
 * Shows one picture in a `DialogFrame` stripped of padding, border and background, with a round
 * close button over its corner. That button and the frame's own `onClose` both end in
 * `onOpenChange(false)`, so the caller keeps the open state.
 */
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import { DismissRegular } from '@fluentui/react-icons';
import { DialogFrame } from './DialogFrame';
import type { DialogState } from './useTarget';

interface ImagePreviewDialogProps extends DialogState {
  /** Without an image nothing shows. */
  src: string | null | undefined;
  /**
   * Also names the dialog for screen readers. When it is empty the dialog is called "Picture",
   * while the image keeps its empty text.
   */
  alt?: string;
}

const useStyles = makeStyles({
  surface: {
    width: 'fit-content',
    maxWidth: '90cqi',
    padding: 0,
    border: 'none',
    backgroundColor: 'transparent',
    boxShadow: 'none',
  },
  image: {
    display: 'block',
    maxWidth: '90cqi',
    maxHeight: '85cqb',
    borderRadius: tokens.borderRadiusXLarge,
    boxShadow: tokens.shadow64,
  },
  close: {
    position: 'absolute',
    insetBlockStart: '8px',
    insetInlineEnd: '8px',
    backgroundColor: tokens.colorNeutralBackground1,
    boxShadow: tokens.shadow4,
  },
});

/** Shows a picture as large as the window allows. */
export function ImagePreviewDialog({ open, onOpenChange, src, alt = '' }: ImagePreviewDialogProps) {
  const styles = useStyles();
  // An empty string counts as no image, too. The return comes after `useStyles` because hooks must
  // run on every render.
  if (!src) return null;
  return (
    <DialogFrame
      open={open}
      onClose={() => onOpenChange(false)}
      className={styles.surface}
      aria-label={alt || 'Picture'}
    >
      <img src={src} alt={alt} className={styles.image} />
      <Button
        className={styles.close}
        appearance="subtle"
        shape="circular"
        icon={<DismissRegular />}
        aria-label="Close"
        onClick={() => onOpenChange(false)}
      />
    </DialogFrame>
  );
}
