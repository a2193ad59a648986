import { Button, Dialog, DialogSurface, makeStyles, tokens } from '@fluentui/react-components';
import { DismissRegular } from '@fluentui/react-icons';
import { ReturnFocus, useOpener } from './dialogFocus';
import { isSecondClick } from './secondClick';

interface ImagePreviewDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Without an image nothing shows. */
  src: string | null | undefined;
  alt?: string;
}

const useStyles = makeStyles({
  surface: {
    width: 'fit-content',
    maxWidth: '90vw',
    padding: 0,
    border: 'none',
    backgroundColor: 'transparent',
    boxShadow: 'none',
  },
  image: {
    display: 'block',
    maxWidth: '90vw',
    maxHeight: '85vh',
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
  const opener = useOpener(open);
  if (!src) return null;
  return (
    <Dialog open={open} onOpenChange={(event, data) => !isSecondClick(event) && onOpenChange(data.open)}>
      <DialogSurface className={styles.surface} aria-label={alt || 'Picture'}>
        <img src={src} alt={alt} className={styles.image} />
        <Button
          className={styles.close}
          appearance="subtle"
          shape="circular"
          icon={<DismissRegular />}
          aria-label="Close"
          onClick={() => onOpenChange(false)}
        />
        <ReturnFocus to={opener} />
      </DialogSurface>
    </Dialog>
  );
}
