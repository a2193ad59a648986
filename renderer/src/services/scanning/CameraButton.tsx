/*
 * Pressing the button asks a scan object for a code. Off a phone that opens an overlay with the
 * camera's picture. The scan object, not this component, holds whether the overlay is open, and
 * rendering only follows it. React hands the video to `scan.attach` once it is mounted, which
 * starts the reading, and hands over null when it goes, which lets go of the camera. So a code,
 * Cancel and the removal of the whole button all free it.
 */
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import { BarcodeScannerRegular } from '@fluentui/react-icons';
import { DialogFrame, notify, Tip } from '#kit';
import { createCameraScan } from './index';

const useStyles = makeStyles({
  overlay: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    justifyContent: 'center',
    gap: tokens.spacingHorizontalXL,
    width: 'auto',
    maxWidth: 'none',
    border: 'none',
    boxShadow: 'none',
    backgroundColor: 'transparent',
    color: tokens.colorNeutralForegroundOnBrand,
  },
  backdrop: { backgroundColor: 'rgb(0 0 0 / 0.82)' },
  picture: {
    position: 'relative',
    width: 'min(420px, 92cqi)',
    aspectRatio: '1',
    overflow: 'hidden',
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: 'black',
  },
  video: { width: '100%', height: '100%', objectFit: 'cover' },
  frame: {
    position: 'absolute',
    inset: '15%',
    border: `3px solid ${tokens.colorBrandStroke1}`,
    borderRadius: tokens.borderRadiusXLarge,
  },
});

/** Reads one code with the camera. */
export function CameraButton({ onScan, size }: { onScan: (code: string) => void; size?: 'small' }) {
  const styles = useStyles();
  const latest = useRef(onScan);
  // Without a dependency list this runs after every render, so a code that arrives late goes to
  // the newest `onScan`.
  useEffect(() => {
    latest.current = onScan;
  });
  // Made once and kept in state. A second one would start out closed, and its new `attach` would
  // make React detach the video in the middle of a reading.
  const [scan] = useState(() => createCameraScan((code) => latest.current(code), notify));
  const scannerOpen = useSyncExternalStore(scan.subscribe, scan.isOpen);
  return (
    <>
      <Tip content="Scan with camera" relationship="description">
        <Button
          size={size}
          appearance="transparent"
          icon={<BarcodeScannerRegular />}
          aria-label="Scan barcode with camera"
          // Tab goes on to the next box. Whoever goes on with Enter there mustn't find themselves in front of a camera.
          tabIndex={-1}
          onClick={() => void scan.scanWithCamera()}
        />
      </Tip>
      {scannerOpen && (
        <DialogFrame
          open
          onClose={scan.stopScanner}
          aria-label="Scan barcode"
          className={styles.overlay}
          backdropClass={styles.backdrop}
        >
          <div className={styles.picture}>
            <video ref={scan.attach} className={styles.video} muted playsInline />
            <div className={styles.frame} />
          </div>
          <span>Point the camera at a barcode</span>
          <Button onClick={scan.stopScanner}>Cancel</Button>
        </DialogFrame>
      )}
    </>
  );
}
