/*
 * Draws one wrapping row from its props and keeps no state: back button, thumbnail, title, actions
 * and figures, in that order. The title is always drawn, and each other part depends on its own
 * prop. The title takes the free width, while the two groups keep their full size, so a narrow
 * header wraps onto more lines instead of squeezing the buttons.
 */
import type { ReactNode } from 'react';
import { Button, makeStyles, tokens, typographyStyles } from '@fluentui/react-components';
import { BackChevron } from '../controls/chevrons';
import { ImageThumbnail } from './ImageThumbnail';
import { WHOLE_NAME } from '../theme/oneLine';
import { LINE } from '../theme/card';

interface DetailHeaderProps {
  title: string;
  /**
   * Null or undefined leaves the thumbnail out, and the title moves up to the start.
   */
  image?: string | null;
  /**
   * Off unless set. `onBack` alone doesn't bring up the button, so a caller that wants it passes
   * both.
   */
  showBack?: boolean;
  onBack?: () => void;
  actions?: ReactNode;
  /**
   * The thin divider is drawn inside this group, so it goes away together with the figures.
   */
  meta?: ReactNode;
}

const useStyles = makeStyles({
  header: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: tokens.spacingHorizontalS,
    flexShrink: 0,
    minHeight: '32px',
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    borderBottom: LINE,
  },
  title: {
    // Where less than this is left for the name, the figures go to a line of their own.
    flex: '1 1 6em',
    minWidth: 0,
    ...WHOLE_NAME,
    ...typographyStyles.subtitle2,
  },
  group: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS, flexShrink: 0 },
  divider: { flexShrink: 0, width: '1px', height: '18px', backgroundColor: tokens.colorNeutralStroke2 },
});

/** The line over a record's detail: its name, what can be done with it, and its key figures. */
export function DetailHeader({ title, image, showBack = false, onBack, actions, meta }: DetailHeaderProps) {
  const styles = useStyles();
  return (
    <header className={styles.header}>
      {showBack && (
        <Button appearance="subtle" size="small" icon={<BackChevron />} aria-label="Back" onClick={onBack} />
      )}
      {image && <ImageThumbnail src={image} name={title} />}
      <span className={styles.title}>{title}</span>
      {actions && (
        <div className={styles.group} data-tour="detail-actions">
          {actions}
        </div>
      )}
      {meta && (
        <div className={styles.group}>
          <span className={styles.divider} />
          {meta}
        </div>
      )}
    </header>
  );
}
