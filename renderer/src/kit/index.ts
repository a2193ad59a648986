// The controls that screens are made of. Each file says what its control does.

// Telling the user
export { notify, notifyWhenDone, overhearToasts, type ToastIntent, type ToastMessage } from './toasts/notify';
export { NoticeBar } from './toasts/NoticeBar';
export { ToastHost } from './toasts/toasts';
export { useToastPlace, useToastsAbove, useToastsClearOf } from './toasts/toastPlace';

// Dialogs: all of them wait for what they started, and stay open with the reason when it fails
export { ActionDialog, type ActionDialogProps } from './dialogs/ActionDialog';
export { type ActionDialogField, type FieldValues } from './dialogs/actionFields';
export { ConfirmDialog, type ConfirmDialogProps } from './dialogs/ConfirmDialog';
export { FeedbackDialog } from './dialogs/FeedbackDialog';
export { FormDialog } from './dialogs/FormDialog';
export { PlainDialog } from './dialogs/PlainDialog';
export { AskBeforeDiscarding, useDiscardQuestion, useFormClosing } from './dialogs/discarding';
export { DialogFrame } from './dialogs/DialogFrame';
export { ButtonRow } from './dialogs/ButtonRow';
export { useDangerStyle, useDialogAction } from './dialogs/ActionFrame';
export { notifyFailure, notifyWhenFailed, reasonOf, useAction } from './dialogs/runAction';
export { FINISHES, ReturnFocus, finishDialog, isDialogOpen, useOpener } from './dialogs/dialogFocus';
export { passesFocusOn } from './dialogs/removedRow';
export { useEnterToAdvance } from './dialogs/enterToAdvance';
export { useDialog, useTarget, type DialogState, type DrawDialog, type ShowDialog } from './dialogs/useTarget';
export { useFreshForm, type SaveRecord } from './dialogs/useFreshForm';

// Boxes to type in and to pick from
export { PickBox } from './fields/PickBox';
export { type PickOption } from './fields/pickList';
export { ChoiceBox, type Choice } from './fields/ChoiceBox';
export { Dropdown } from './fields/Dropdown';
export { RevealButton } from './fields/RevealButton';
export { SpinButton } from './fields/SpinButton';
export { DecimalBox } from './fields/DecimalBox';
export { SearchBox } from './fields/SearchBox';
export { StoredFigure } from './fields/StoredFigure';
export { goToNextField } from './fields/goOn';
export { focusOn, focusRefused, refusesFigure, writeAnew } from './fields/figureBoxes';
export { AttachmentTile, TextAttachmentTile } from './fields/attachmentTiles';
export { DateBox, DateField, dateProblem } from './fields/DateBox';
export { formatDateTime, inWords } from './fields/dates';
export { DOUBTFUL, focusFault, showFaults } from './fields/faults';

// The controls of the settings
export { CheckRow, InfoTip, SettingRow, ToggleSwitchRow, SETTING_ROW } from './controls/rows';
export { NumberStepper } from './controls/NumberStepper';
export { SegmentedControl, type SegmentOption } from './controls/SegmentedControl';
export { TabList } from './controls/TabList';
export { PersonAvatar } from './controls/PersonAvatar';
export { Tip } from './controls/Tip';
export { RemoveRowButton } from './controls/RemoveRowButton';
export { IconButton } from './controls/IconButton';
export { ReasonButton } from './controls/ReasonButton';
export { DrawerLink, DrawerSwitch, SwitchDrawer } from './controls/SwitchDrawer';
export { SimplePlaceholderDialog } from './controls/SimplePlaceholderDialog';

// Lists
export { TavoDataGrid } from './grid/DataGrid';
export {
  type GridColumn,
  type GridRow,
  type GridRows,
  type GridSort,
  type RowId,
  type RowMenuItem,
} from './grid/gridModel';
export { labelText } from './grid/labelText';
export { useListRows } from './grid/useListRows';
export { RowMenu } from './grid/RowMenu';
export { placeOf, useRows } from './grid/rowFocus';
export type { ListColumn, ListRows, ListTable } from './grid/recordRows';
export { TxnListToolbar, type GridContent } from './lists/TxnListToolbar';
export { DataVisualizerDialog, GridVisualizeButton } from './visualiser/GridVisualizeButton';
export { DeletableGrid, useTicks, type Ticks } from './lists/DeletableGrid';

// Pages
export { Page } from './page/Page';
export { FAB_CLEARANCE, PhonePage } from './page/PhonePage';
export { CodeNotLoaded, onFirstUse } from './page/onFirstUse';
export { PageActionHeader } from './page/PageActionHeader';
export { SummaryCard } from './page/SummaryCard';
export { SummaryListPage } from './page/SummaryListPage';
export { ListDetailLayout } from './lists/ListDetailLayout';
export { EmptyState, type FirstRecord } from './controls/EmptyState';
export { MasterListPane, type MasterListItem } from './lists/MasterListPane';
export { useListSort } from './lists/useListSort';
export { Chevron } from './controls/chevrons';
export { DetailHeader } from './lists/DetailHeader';
export { MobileDetailOverlay } from './lists/MobileDetailOverlay';
export { usePageMenu, type PageMenuItem } from './page/pageMenu';
export { usePhoneMenu } from './page/usePhoneMenu';
export { useLoaded } from './page/useLoaded';
export { useToday } from './page/useToday';

// Colours
export { MARKED } from './theme/marked';
export { ONE_LINE, WHOLE_NAME } from './theme/oneLine';
export { BARE_BUTTON } from './theme/bareButton';
export { CARD, LINE } from './theme/card';
export { withText } from './theme/textSize';
export { FIGURE_COLUMN, afterSign } from './theme/figures';
export { TONES } from './theme/tones';

// The window
export { followBackButton, useBack } from './window/backButton';
export { WINDOW_HEIGHT, pageZoom, setPageZoom } from './window/pageZoom';
export { CaptionButtons, useWindowControls } from './window/windowControls';
export {
  BOTTOMNAV_HEIGHT,
  BREAKPOINTS,
  SIDE_WIDTH_COLLAPSED,
  TOPBAR_HEIGHT,
  useResponsiveLayout,
  windowFrom,
  windowUpTo,
} from './window/layout';
