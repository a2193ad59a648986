// Reading codes with a scanner or a camera, and drawing them.
export { listenForKeyboardWedgeScans, TAKES_SCANS } from './wedge';
export { createCameraScan } from './cameraScan';
export { playScanBeep } from './scanBeep';
export { generateQrCode } from './qrCode';
