export { TxnFormDialog } from './TxnFormDialog';
