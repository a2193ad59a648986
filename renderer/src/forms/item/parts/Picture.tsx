import { useLayoutEffect, useRef, useState } from 'react';
import { Link, Spinner, makeStyles, tokens } from '@fluentui/react-components';
import { CameraRegular, DismissRegular } from '@fluentui/react-icons';
import { IconButton, focusOn, goToNextField, useDialogAction } from '#kit';
import { pickImage } from '#services/files/pickFiles';
import { StoredImage } from '#services/files/StoredImage';
import { keepPicture } from '#services/files/storedImages';

const useStyles = makeStyles({
  // Stands level with the boxes beside it, which have labels above them.
  picture: {
    alignSelf: 'end',
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalS,
    minHeight: '32px',
  },
  preview: { width: '36px', height: '36px', objectFit: 'cover', borderRadius: tokens.borderRadiusMedium },
  link: { display: 'inline-flex', alignItems: 'center', gap: tokens.spacingHorizontalSNudge },
});

/** An item's picture, or the link that chooses one. */
export function Picture({ image, onChange }: { image: string | null; onChange: (image: string | null) => void }) {
  const styles = useStyles();
  const { run } = useDialogAction();
  const [preparing, setPreparing] = useState(false);
  const choose = (): Promise<unknown> =>
    run(async () => {
      const file = await pickImage();
      if (!file) return;
      setPreparing(true);
      await keepPicture(file, 'product')
        .then(onChange)
        .finally(() => setPreparing(false));
    });
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // The button that had it went as the picture came, or the other way round.
    if (document.activeElement !== document.body) return;
    focusOn(place.current?.querySelector('button'));
    // Who goes on with Enter would remove the picture again.
    if (image) goToNextField();
  }, [image]);
  return (
    <div ref={place} className={styles.picture}>
      {image ? (
        <>
          <StoredImage src={image} alt="Item" className={styles.preview} />
          <IconButton label="Remove image" icon={<DismissRegular />} onClick={() => onChange(null)} />
        </>
      ) : (
        <Link as="button" className={styles.link} onClick={() => void choose()}>
          {preparing ? <Spinner size="extra-tiny" /> : <CameraRegular />}
          {preparing ? 'Preparing the picture…' : 'Add Item Image'}
        </Link>
      )}
    </div>
  );
}
