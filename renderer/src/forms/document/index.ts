export { TxnFormDialog, type TxnFormDialogProps } from './TxnFormDialog';
