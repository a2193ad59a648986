import { DialogActions, useArrowNavigationGroup, type DialogActionsProps } from '@fluentui/react-components';

/** The buttons at the end of a dialog. Besides Tab, the arrow keys lead from one to the next, also where they stand below each other. */
export const ButtonRow = (props: DialogActionsProps) => (
  <DialogActions {...useArrowNavigationGroup({ axis: 'both', tabbable: true })} {...props} />
);
