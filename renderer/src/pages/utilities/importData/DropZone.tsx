import { Button, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { ArrowUploadRegular, DocumentTableRegular } from '@fluentui/react-icons';
import { Caption, Title } from '#kit/page/cards';
import { useFileDrop } from '#kit/page/useFileDrop';

const useStyles = makeStyles({
  zone: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    gap: tokens.spacingVerticalS,
    padding: tokens.spacingHorizontalL,
    border: `${tokens.strokeWidthThick} dashed ${tokens.colorNeutralStroke1}`,
    borderRadius: tokens.borderRadiusXLarge,
    textAlign: 'center',
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
  },
  // A flat zone, which leaves room for the file's preview.
  low: {
    flexDirection: 'row',
    gap: tokens.spacingHorizontalM,
    paddingBlock: tokens.spacingVerticalS,
    textAlign: 'start',
  },
  texts: { flexGrow: 1, minWidth: 0 },
  over: {
    backgroundColor: tokens.colorBrandBackground2,
    border: `${tokens.strokeWidthThick} dashed ${tokens.colorBrandStroke1}`,
  },
  icon: { flexShrink: 0, color: tokens.colorBrandForeground1, fontSize: tokens.fontSizeHero800 },
  button: { flexShrink: 0 },
});

interface DropZoneProps {
  /** Whether a file was chosen already. The zone is flat then, to leave room for the preview. */
  low: boolean;
  /** The records in the file: "products". */
  records: string;
  onDrop: (file: File) => void;
  /** Called on a click anywhere in the zone but on the button. */
  onBrowse: () => void;
  onUpload: () => void;
}

/** Takes a file that is dropped on it, or lets the user look for one. */
export function DropZone({ low, records, onDrop, onBrowse, onUpload }: DropZoneProps) {
  const styles = useStyles();
  const { isOver, zone } = useFileDrop(onDrop);
  return (
    <div
      className={mergeClasses(styles.zone, low && styles.low, isOver && styles.over)}
      data-tour="import-drop"
      onClick={onBrowse}
      {...zone}
    >
      <DocumentTableRegular className={styles.icon} />
      <div className={styles.texts}>
        <Title>Drag & drop your {records} file here</Title>
        <Caption>or browse from your computer — XLSX or CSV, up to 5 MB</Caption>
      </div>
      <Button
        appearance="primary"
        icon={<ArrowUploadRegular />}
        className={styles.button}
        onClick={(event) => {
          event.stopPropagation();
          onUpload();
        }}
      >
        Upload File
      </Button>
    </div>
  );
}
