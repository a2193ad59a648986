/*
 * Shows an optional addition as a tile that is either empty or filled, and lets a text be edited
 * in its place. The caller holds the value, and an empty string means that nothing was added. The
 * text variant itself keeps only whether its editor is open, and swaps the tile for a text area
 * and back.
 */
import { useState } from 'react';
import { Button, Textarea, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { DeleteRegular } from '@fluentui/react-icons';

const useStyles = makeStyles({
  tile: {
    display: 'flex',
    alignItems: 'center',
    boxSizing: 'border-box',
    width: '100%',
    borderRadius: tokens.borderRadiusMedium,
    border: `1px dashed ${tokens.colorNeutralStroke1}`,
  },
  empty: { ':hover': { color: tokens.colorBrandForeground1, border: `1px dashed ${tokens.colorBrandStroke1}` } },
  filled: { border: `1px solid ${tokens.colorNeutralStroke1}` },
  press: {
    flexGrow: 1,
    minWidth: 0,
    minHeight: '26px',
    padding: `0 ${tokens.spacingHorizontalM}`,
    border: 'none',
    backgroundColor: 'transparent',
    color: tokens.colorNeutralForeground3,
    fontFamily: 'inherit',
    fontSize: tokens.fontSizeBase200,
    fontWeight: tokens.fontWeightSemibold,
    textAlign: 'start',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    cursor: 'pointer',
    ':hover': { color: 'inherit' },
  },
  value: { color: tokens.colorNeutralForeground1, fontWeight: tokens.fontWeightRegular, cursor: 'default' },
  editor: { display: 'flex', flexDirection: 'column', gap: tokens.spacingHorizontalSNudge },
  done: { alignSelf: 'end' },
});

interface TileProps {
  label: string;
  value: string;
  /**
   * Called for a filled tile as well as for an empty one.
   */
  onPress: () => void;
  onRemove: () => void;
}

/** Shows what somebody has added, and lets them remove it. */
export function AttachmentTile({ label, value, onPress, onRemove }: TileProps) {
  const styles = useStyles();
  // The value alone decides the look: '' gives a dashed tile with the label and no remove button,
  // while 'Fragile' gives a solid one with that text and the button.
  return (
    <div className={mergeClasses(styles.tile, value ? styles.filled : styles.empty)}>
      <button type="button" className={mergeClasses(styles.press, !!value && styles.value)} onClick={onPress}>
        {value || label}
      </button>
      {value && (
        <Button
          size="small"
          appearance="transparent"
          icon={<DeleteRegular />}
          aria-label={`Remove ${label}`}
          onClick={onRemove}
        />
      )}
    </div>
  );
}

interface TextAttachmentTileProps {
  label: string;
  value: string;
  /**
   * Gets the whole text at each change, and '' when the tile's remove button is pressed.
   */
  onChange: (value: string) => void;
}

export function TextAttachmentTile({ label, value, onChange }: TextAttachmentTileProps) {
  const styles = useStyles();
  const [editing, setEditing] = useState(false);
  if (!editing)
    return (
      <AttachmentTile label={label} value={value} onPress={() => setEditing(true)} onRemove={() => onChange('')} />
    );
  // Each change has already reached the caller, so Done only closes the editor and there is
  // nothing to discard. Closed with an empty text, it leads back to the dashed tile.
  return (
    <div className={styles.editor}>
      <Textarea
        autoFocus
        rows={3}
        placeholder={label}
        aria-label={label}
        value={value}
        onChange={(_, data) => onChange(data.value)}
      />
      <Button size="small" appearance="primary" className={styles.done} onClick={() => setEditing(false)}>
        Done
      </Button>
    </div>
  );
}
