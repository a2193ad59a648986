/*
 * Shows a picture as a small square button and keeps one flag, `open`, which a press sets and the
 * preview dialog changes through `onOpenChange`. Thumbnail and dialog load the same `src`.
 */
import { useState } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';
import { ImagePreviewDialog } from '../dialogs/ImagePreviewDialog';

/**
 * `cover` fills the square without distortion and crops the rest: a picture twice as wide as it is
 * high shows its middle half.
 */
const useStyles = makeStyles({
  button: {
    flexShrink: 0,
    display: 'block',
    width: '30px',
    height: '30px',
    padding: 0,
    overflow: 'hidden',
    border: `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke1}`,
    borderRadius: tokens.borderRadiusMedium,
    backgroundColor: 'transparent',
    cursor: 'zoom-in',
    ':focus-visible': { outline: `2px solid ${tokens.colorStrokeFocus2}`, outlineOffset: '1px' },
  },
  image: { display: 'block', width: '100%', height: '100%', objectFit: 'cover' },
});

/** A small picture that opens large when pressed. */
export function ImageThumbnail({ src, name }: { src: string; name: string }) {
  const styles = useStyles();
  const [open, setOpen] = useState(false);
  // The `alt` in the button is empty because the button's label already names the picture.
  return (
    <>
      <button
        type="button"
        className={styles.button}
        aria-label={`Show the picture of ${name}`}
        onClick={() => setOpen(true)}
      >
        <img src={src} alt="" className={styles.image} />
      </button>
      <ImagePreviewDialog open={open} onOpenChange={setOpen} src={src} alt={name} />
    </>
  );
}
