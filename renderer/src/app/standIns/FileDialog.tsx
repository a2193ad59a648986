import {
  Breadcrumb,
  BreadcrumbItem,
  Button,
  DialogBody,
  DialogContent,
  DialogTitle,
  Field,
  Input,
  List,
  ListItem,
  MessageBar,
  MessageBarBody,
  makeStyles,
  mergeClasses,
  tokens,
} from '@fluentui/react-components';
import { ArrowUpRegular, DocumentRegular, FolderRegular } from '@fluentui/react-icons';
import { useCallback, useEffect, useState } from 'react';
import { lastSegment } from '#basics/lastSegment';
import { FILE_IS_THERE, type FolderListing, type PageDialog } from '#bridge/channels';
import { ButtonRow, DialogFrame, EmptyState, LINE, MARKED, ReasonButton, reasonOf } from '#kit';

type Entry = FolderListing['entries'][number];

const useStyles = makeStyles({
  columns: { display: 'grid', gridTemplateColumns: '140px 1fr', gap: tokens.spacingHorizontalM, height: '340px' },
  places: { display: 'flex', flexDirection: 'column' },
  place: { justifyContent: 'flex-start' },
  files: {
    overflowY: 'auto',
    border: LINE,
    borderRadius: tokens.borderRadiusMedium,
  },
  entry: {
    display: 'flex',
    gap: tokens.spacingHorizontalS,
    alignItems: 'center',
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalS}`,
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
  },
  chosen: MARKED,
});

const TITLES = { open: 'Open a file', save: 'Save as', folder: 'Choose a folder' } as const;
const ACTIONS = { open: 'Open', save: 'Save', folder: 'Choose this folder' } as const;

/** Shows the host's file dialogs. Several are shown one after another. */
export function FileDialogs() {
  const [waiting, setWaiting] = useState<PageDialog[]>([]);
  useEffect(() => globalThis.api?.fileDialog.onOpened((dialog) => setWaiting((before) => [...before, dialog])), []);
  const [dialog] = waiting;
  if (!dialog) return null;
  const answer = async (paths: string[]): Promise<void> => {
    const answered = globalThis.api?.fileDialog.answer(dialog.id, paths);
    // The host refuses the name of any file that is there, also of one that isn't listed. Whoever gives up needn't know.
    await (paths.length > 0 ? answered : answered?.catch(() => undefined));
    setWaiting((before) => before.filter(({ id }) => id !== dialog.id));
  };
  return <FileDialog key={dialog.id} dialog={dialog} onAnswer={answer} />;
}

function FileDialog({ dialog, onAnswer }: { dialog: PageDialog; onAnswer: (paths: string[]) => Promise<void> }) {
  const styles = useStyles();
  const { mode, multiple } = dialog;
  const [folder, setFolder] = useState<FolderListing>();
  const [chosen, setChosen] = useState<string[]>([]);
  const [typed, setName] = useState<string>();
  const [failure, setFailure] = useState('');

  const show = useCallback(
    async (path: string) => {
      try {
        setFolder(await globalThis.api?.fileDialog.listFolder(dialog.id, path));
        setChosen([]);
        setFailure('');
      } catch (error) {
        setFailure(reasonOf(error));
      }
    },
    [dialog.id],
  );
  useEffect(() => void show(dialog.startFolder), [show, dialog.startFolder]);

  const answer = (paths: string[]): void => void onAnswer(paths).catch((error: unknown) => setFailure(reasonOf(error)));
  const pick = (entry: Entry): void => {
    if (entry.isFolder) void show(entry.path);
    else if (mode === 'save') setName(entry.name);
    else setChosen((before) => toggle(multiple ? before : [], entry.path));
  };
  const name = typed ?? freeName(dialog.name, folder?.entries ?? []);
  const clash = mode === 'save' && folder?.entries.some((entry) => entry.name === name.trim());
  const isPath = lastSegment(name) !== name;
  const warning = isPath ? 'A name has no slashes. Choose the folder above.' : clash && FILE_IS_THERE;
  const result = folder
    ? { open: chosen, save: name.trim() && !warning ? [join(folder.path, name.trim())] : [], folder: [folder.path] }[
        mode
      ]
    : [];

  return (
    <DialogFrame open onClose={() => answer([])}>
      <DialogBody>
        <DialogTitle>{TITLES[mode]}</DialogTitle>
        <DialogContent>
          {failure && (
            <MessageBar intent="error">
              <MessageBarBody>{failure}</MessageBarBody>
            </MessageBar>
          )}
          <Breadcrumb size="small">
            <BreadcrumbItem>
              <Button
                appearance="subtle"
                icon={<ArrowUpRegular />}
                aria-label="One folder up"
                disabled={!folder?.parent}
                onClick={() => folder?.parent && void show(folder.parent)}
              />
              {folder?.path}
            </BreadcrumbItem>
          </Breadcrumb>
          <div className={styles.columns}>
            <div className={styles.places}>
              {folder?.places.map((place) => (
                <Button
                  key={place.path}
                  appearance="subtle"
                  className={styles.place}
                  onClick={() => void show(place.path)}
                >
                  {place.name}
                </Button>
              ))}
            </div>
            <List
              className={styles.files}
              navigationMode="items"
              aria-label="Files and folders"
              // The second click of a double click on a folder meets what that holds.
              onClickCapture={(event) => event.detail > 1 && event.stopPropagation()}
            >
              {folder?.entries.map((entry) => (
                <ListItem
                  key={entry.path}
                  className={mergeClasses(styles.entry, chosen.includes(entry.path) && styles.chosen)}
                  aria-current={chosen.includes(entry.path)}
                  onAction={() => pick(entry)}
                  onDoubleClick={() => chosen.includes(entry.path) && answer([entry.path])}
                >
                  {entry.isFolder ? <FolderRegular /> : <DocumentRegular />}
                  {entry.name}
                </ListItem>
              ))}
              {folder?.entries.length === 0 && <EmptyState text="Nothing to choose here." icon={<FolderRegular />} />}
            </List>
          </div>
          {mode === 'save' && (
            <Field
              label="File name"
              validationState={warning ? 'warning' : 'none'}
              validationMessage={warning || undefined}
            >
              <Input
                value={name}
                onChange={(_event, { value }) => setName(value)}
                onKeyDown={(event) => event.key === 'Enter' && result.length > 0 && answer(result)}
                autoFocus
              />
            </Field>
          )}
        </DialogContent>
        <ButtonRow>
          <Button onClick={() => answer([])}>Cancel</Button>
          <ReasonButton
            appearance="primary"
            whyNot={
              result.length === 0 &&
              (mode === 'save' ? warning || 'Give the file a name first.' : 'Choose a file first.')
            }
            onClick={() => answer(result)}
          >
            {ACTIONS[mode]}
          </ReasonButton>
        </ButtonRow>
      </DialogBody>
    </DialogFrame>
  );
}

/** No file is replaced, so the list that somebody saves each month gets a number. */
function freeName(wanted: string, there: readonly Entry[]): string {
  const [, stem = '', extension = ''] = /^(.*?)(\.[^.]*)?$/.exec(wanted) ?? [];
  let name = wanted;
  for (let n = 2; there.some((entry) => entry.name === name); n++) name = `${stem} (${n})${extension}`;
  return name;
}

const toggle = (paths: string[], path: string): string[] =>
  paths.includes(path) ? paths.filter((one) => one !== path) : [...paths, path];
const join = (folder: string, name: string): string =>
  `${folder.replace(/[\\/]$/, '')}${folder.includes('\\') ? '\\' : '/'}${name}`;
