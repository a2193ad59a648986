import type { ComponentProps, ReactElement } from 'react';
import { usePermissions } from '#data/rights/usePermissions';
import { RecordDetail, type RecordAction } from '#forms/lists/RecordDetail';
import { TONES } from '#kit';
import type { PermissionAction } from '#shared/permissions/permissions';

/** Something that can be done with the record, for a role that has the right to. */
export interface DetailAction {
  /** The text of a primary button, or the tooltip of an icon button. */
  label: string;
  /** The text in a phone's menu, where it differs from the label. */
  menuLabel?: string;
  icon: ReactElement;
  right: PermissionAction;
  isPrimary?: boolean;
  run: () => void;
}

interface DetailFrameProps extends Omit<ComponentProps<typeof RecordDetail>, 'actions'> {
  actions: readonly DetailAction[];
}

/** The detail of an item, a group or a unit, with the actions that the role may take. */
export function DetailFrame({ actions, ...detail }: DetailFrameProps) {
  const rights = usePermissions();
  const allowed = actions.filter(({ right }) => rights.can('items', right));
  return <RecordDetail {...detail} actions={allowed.map(recordActionOf)} />;
}

const recordActionOf = ({ label, menuLabel = label, icon, right, isPrimary, run }: DetailAction): RecordAction => ({
  key: label,
  label: menuLabel,
  short: label,
  tooltip: label,
  look: isPrimary ? 'primary' : 'icon',
  group: 'all',
  icon,
  color: right === 'delete' ? TONES.red : undefined,
  onClick: run,
});
