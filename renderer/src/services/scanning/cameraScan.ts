import { Listeners } from '#basics/listeners';
import { isNativeMobile } from '#device/build';
import { reasonOf } from '#kit/dialogs/runAction';
import type { ToastMessage } from '#kit/toasts/notify';
import { scanBarcodeFromVideo, scanBarcodeNative } from './camera';

const ALLOW_CAMERA = 'Allow camera permission to scan barcodes';

/** Scans with a camera. `onScan` gets one code for each start, and the user is told what goes wrong. */
export function createCameraScan(onScan: (code: string) => void, notify: (message: ToastMessage) => void) {
  const listeners = new Listeners();
  let open = false;
  /** Ends the reading that is going on, or that is about to begin. */
  let end = (): void => {};

  const show = (next: boolean): void => {
    open = next;
    listeners.tell();
  };
  const stopScanner = (): void => {
    end();
    end = () => {};
    if (open) show(false);
  };

  const read = async (video: HTMLVideoElement): Promise<void> => {
    let ended = false;
    end = () => {
      ended = true;
    };
    try {
      const controls = await scanBarcodeFromVideo(video, ({ value }) => {
        if (ended) return;
        stopScanner();
        onScan(value);
      });
      // It may have ended while the camera was opening.
      if (ended) return controls.stop();
      end = () => {
        ended = true;
        controls.stop();
      };
    } catch {
      if (ended) return;
      notify({ title: 'Camera access denied', body: ALLOW_CAMERA, intent: 'error' });
      stopScanner();
    }
  };

  return {
    /** The camera button. On a phone its own scanner opens, elsewhere the overlay. */
    async scanWithCamera(): Promise<void> {
      if (isNativeMobile()) {
        try {
          const [first] = await scanBarcodeNative();
          if (first) onScan(first.value);
        } catch (error) {
          notify({ title: 'Camera access denied', body: reasonOf(error, ALLOW_CAMERA), intent: 'error' });
        }
      } else if (!globalThis.navigator?.mediaDevices) {
        notify({ title: 'Camera unavailable', body: 'This device has no accessible camera', intent: 'error' });
      } else if (!open) {
        show(true);
      }
    },
    /** Whether the overlay shows. */
    isOpen: () => open,
    subscribe: listeners.add,
    /** The `ref` of the overlay's video. Reading starts when it is there, and the camera is let go of when it isn't. */
    attach(video: HTMLVideoElement | null): void {
      if (video) void read(video);
      else stopScanner();
    },
    /** The overlay's "Cancel". */
    stopScanner,
  };
}
