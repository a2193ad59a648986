export { MissingCopyNotice } from './MissingCopyNotice';
