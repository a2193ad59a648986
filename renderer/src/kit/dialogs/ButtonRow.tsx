import { DialogActions, useArrowNavigationGroup, type DialogActionsProps } from '@fluentui/react-components';

/** The buttons at the end of a dialog. Besides Tab, the arrow keys lead from one to the next. */
export const ButtonRow = (props: DialogActionsProps) => (
  <DialogActions {...useArrowNavigationGroup({ axis: 'horizontal', tabbable: true })} {...props} />
);
