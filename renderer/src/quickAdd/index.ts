// Forms for what is missing in the middle of a sale. Each hands over a record and waits until it is stored.
export { CameraButton } from './CameraButton';
export { newestOf, type SaveRecord } from './form';
export { StoredImage } from './StoredImage';
