import { useState, type DragEvent } from 'react';
import { Button, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { ArrowUploadRegular, DocumentTableRegular } from '@fluentui/react-icons';
import { Caption, Title } from '#kit/page/cards';

const useStyles = makeStyles({
  zone: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    gap: tokens.spacingVerticalXS,
    padding: tokens.spacingHorizontalL,
    border: `${tokens.strokeWidthThick} dashed ${tokens.colorNeutralStroke1}`,
    borderRadius: tokens.borderRadiusXLarge,
    textAlign: 'center',
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
  },
  over: {
    backgroundColor: tokens.colorBrandBackground2,
    border: `${tokens.strokeWidthThick} dashed ${tokens.colorBrandStroke1}`,
  },
  icon: { color: tokens.colorBrandForeground1, fontSize: '32px' },
  button: { marginTop: tokens.spacingVerticalS },
});

interface DropZoneProps {
  /** What the file holds: "products". */
  records: string;
  onDrop: (file: File) => void;
  /** A press beside the button. */
  onBrowse: () => void;
  onUpload: () => void;
}

/** Takes a file that is dropped on it, or lets the user look for one. */
export function DropZone({ records, onDrop, onBrowse, onUpload }: DropZoneProps) {
  const styles = useStyles();
  const [isOver, setOver] = useState(false);
  const follow = (event: DragEvent, over: boolean): void => {
    // Otherwise the browser would open the file in the program's place.
    event.preventDefault();
    setOver(over);
  };
  return (
    <div
      className={mergeClasses(styles.zone, isOver && styles.over)}
      data-tour="import-drop"
      onClick={onBrowse}
      onDragOver={(event) => follow(event, true)}
      onDragLeave={(event) => follow(event, false)}
      onDrop={(event) => {
        follow(event, false);
        const [file] = event.dataTransfer.files;
        if (file) onDrop(file);
      }}
    >
      <DocumentTableRegular className={styles.icon} />
      <Title>Drag & drop your {records} file here</Title>
      <Caption>or browse from your computer — XLSX or CSV, up to 5 MB</Caption>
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
