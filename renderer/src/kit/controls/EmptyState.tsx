import type { ReactElement, ReactNode, Ref } from 'react';
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import { AddRegular, DocumentBulletListRegular, SearchRegular } from '@fluentui/react-icons';

export interface FirstRecord {
  /** What the page's own add button says. */
  label: string;
  onAdd: () => void;
}

interface EmptyStateProps {
  text: string;
  /** What the list is searched for. It then says that nothing matches, and offers to add nothing. */
  search?: string | undefined;
  /** A second line, for the way on that no button can take. */
  hint?: string;
  icon?: ReactElement;
  /** The button that adds the first record. None for roles that may not add one. */
  first?: FirstRecord | undefined;
  /** Any other way on. */
  children?: ReactNode;
  'data-tour'?: string;
  ref?: Ref<HTMLDivElement>;
}

const useStyles = makeStyles({
  root: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    gap: tokens.spacingVerticalS,
    padding: `${tokens.spacingVerticalXXXL} ${tokens.spacingHorizontalXL}`,
    textAlign: 'center',
    color: tokens.colorNeutralForeground3,
  },
  icon: { display: 'flex', fontSize: tokens.fontSizeHero900, color: tokens.colorNeutralForeground4 },
  hint: { fontSize: tokens.fontSizeBase200 },
  add: { marginTop: tokens.spacingVerticalS },
});

/** What a list, a table or a pane shows while it has nothing to show. */
export function EmptyState({ search, ...rest }: EmptyStateProps) {
  if (search)
    return <Message {...rest} text={`No matches for “${search}”`} icon={<SearchRegular />} first={undefined} />;
  return <Message {...rest} />;
}

function Message({
  text,
  hint,
  icon = <DocumentBulletListRegular />,
  first,
  children,
  ...anchor
}: Omit<EmptyStateProps, 'search'>) {
  const styles = useStyles();
  return (
    <div className={styles.root} {...anchor}>
      <span className={styles.icon} aria-hidden>
        {icon}
      </span>
      <span>{text}</span>
      {hint && <span className={styles.hint}>{hint}</span>}
      {first && (
        <Button data-adds-first className={styles.add} icon={<AddRegular />} onClick={first.onAdd}>
          {first.label}
        </Button>
      )}
      {children}
    </div>
  );
}
