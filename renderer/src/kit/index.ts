// What screens are made of. Each thing says in its own file what it promises.

// Telling the user
export { notify, overhearToasts, type ToastIntent, type ToastMessage } from './notify';
export { ToastHost, APP_TOASTER_ID } from './toasts';
export { useToastsClearOf } from './toastPlace';

// Dialogs: all of them wait for what they started, and stay open with the reason when it fails
export { ActionDialog, type ActionDialogProps } from './ActionDialog';
export { optOf, type ActionDialogField, type FieldOption, type FieldValues } from './actionFields';
export { ConfirmDialog, type ConfirmDialogProps } from './ConfirmDialog';
export { FeedbackDialog, FEEDBACK_TYPES, type FeedbackTicket } from './FeedbackDialog';
export { FormDialog, type DialogAccent, type FormDialogProps } from './FormDialog';
export { ImagePreviewDialog } from './ImagePreviewDialog';
export { reasonOf, useAction, type Action, type ActionOutcome } from './runAction';
export { ReturnFocus, isDialogOpen, useOpener } from './dialogFocus';
export { useEnterToAdvance } from './enterToAdvance';
export { useLazyMount } from './useLazyMount';
export { formatDateValue, isValidDate, parseDateStr } from './dates';

// Lists
export { TavoDataGrid, type DataGridProps } from './DataGrid';
export {
  makeCompare,
  sortRows,
  sortValue,
  toGridRows,
  type GridColumn,
  type GridRow,
  type GridSort,
  type ListColumn,
  type RowLook,
  type RowMenuItem,
} from './gridModel';
export type { RowId } from './gridSelection';
export { textWidth } from './columnWidths';
export { RowMenu } from './RowMenu';
export { TxnListToolbar, provideVisualizeButton, type GridContent } from './TxnListToolbar';
export { BulkDeleteBar } from './BulkDeleteBar';

// Pages
export { Page } from './Page';
export { PageActionHeader, type HeaderMenuItem } from './PageActionHeader';
export { ListDetailLayout } from './ListDetailLayout';
export { MasterListPane, type MasterListItem } from './MasterListPane';
export { SortButton, type SortConfig } from './SortButton';
export { DetailHeader } from './DetailHeader';
export { MobileDetailOverlay } from './MobileDetailOverlay';
export {
  clearPageMenu,
  pageMenuSnapshot,
  setPageMenu,
  subscribePageMenu,
  usePageMenu,
  type PageMenuItem,
} from './pageMenu';

// The window
export { CaptionButtons, useWindowControls, type WindowControls } from './windowControls';
