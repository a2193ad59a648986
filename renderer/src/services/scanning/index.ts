// Reading codes with a scanner or a camera, and drawing them.
export { listenForKeyboardWedgeScans } from './wedge';
export { keepScansOutOfForms, takeScans, TAKES_NAME, TAKES_SCANS } from './takers';
export { useScans } from './useScans';
export { createCameraScan } from './cameraScan';
export { playScanBeep } from './scanBeep';
export { generateQrCode } from './qrCode';
