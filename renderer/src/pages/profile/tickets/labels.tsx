/*
 * Gives ticket types and statuses their wording and colours; a status without an entry is shown as
 * it came, in the 'informative' colour.
 */
import { Badge, makeStyles, type BadgeProps } from '@fluentui/react-components';

export const TYPE_LABEL: Record<string, string> = { feature: 'Feature request', issue: 'Issue' };
const STATUS_LABEL: Record<string, string> = { open: 'Open', in_progress: 'In progress', closed: 'Closed' };
const STATUS_COLOR: Record<string, BadgeProps['color']> = { open: 'brand', in_progress: 'warning', closed: 'success' };

const useStyles = makeStyles({ badge: { flexShrink: 0, whiteSpace: 'nowrap' } });

export function TicketBadge(props: BadgeProps) {
  // The class comes after the spread, so a `className` in the props is replaced, not merged.
  return <Badge {...props} className={useStyles().badge} />;
}

export function StatusBadge({ status }: { status: string }) {
  return (
    <TicketBadge appearance="tint" color={STATUS_COLOR[status] ?? 'informative'}>
      {STATUS_LABEL[status] ?? status}
    </TicketBadge>
  );
}
