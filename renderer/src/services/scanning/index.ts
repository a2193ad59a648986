// Reading codes with a scanner or a camera. `qrCode.ts` draws them, without loading the books for it.
export { MOST_PARTS, listenForKeyboardWedgeScans } from './wedge';
export { isField, keepScansOutOfForms, takeScans, TAKES_NAME, TAKES_SCANS } from './takers';
export { useScans } from './useScans';
export { createCameraScan } from './cameraScan';
export { playScanBeep } from './scanBeep';
