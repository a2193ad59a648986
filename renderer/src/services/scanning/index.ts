// Reading codes with a scanner or a camera, and drawing them.
export { listenForKeyboardWedgeScans, TAKES_SCANS, type WedgeOptions } from './wedge';
export { createCameraScan, type CameraScan } from './cameraScan';
export { scanBarcodeFromVideo, scanBarcodeNative, type ScanResult, type ScannerControls } from './camera';
export { playScanBeep } from './scanBeep';
export { generateBarcode, generateQrCode, type BarcodeImageOptions } from './codeImages';
