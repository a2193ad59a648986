import {
  Button,
  Field,
  Input,
  List,
  ListItem,
  makeStyles,
  mergeClasses,
  tokens,
  useArrowNavigationGroup,
} from '@fluentui/react-components';
import { ArrowUpRegular, DocumentRegular, FolderAddRegular, FolderRegular } from '@fluentui/react-icons';
import { useEffect, useRef, useState } from 'react';
import type { FolderListing, HostApi, PageDialog } from '#bridge/channels';
import {
  ActionDialog,
  EmptyState,
  FINISHES,
  LINE,
  MARKED,
  NoticeBar,
  PlainDialog,
  ReasonButton,
  WHOLE_NAME,
  focusOn,
  formatDateTime,
  useAction,
  useDialog,
  windowUpTo,
} from '#kit';
import { goByLetters } from './goByLetters';

type Entry = FolderListing['entries'][number];

const useStyles = makeStyles({
  way: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS },
  path: { ...WHOLE_NAME, flexGrow: 1 },
  addFolder: { flexShrink: 0 },
  columns: {
    display: 'grid',
    gridTemplateColumns: '140px minmax(0, 1fr)',
    gap: tokens.spacingHorizontalM,
    height: '340px',
    [windowUpTo(600)]: { gridTemplateColumns: 'minmax(0, 1fr)', gridTemplateRows: 'auto minmax(0, 1fr)' },
  },
  places: {
    display: 'flex',
    flexDirection: 'column',
    overflowY: 'auto',
    [windowUpTo(600)]: { flexDirection: 'row', flexWrap: 'wrap' },
  },
  place: { flexShrink: 0, justifyContent: 'flex-start', minWidth: 0 },
  files: {
    overflowY: 'auto',
    padding: tokens.spacingHorizontalXXS,
    border: LINE,
    borderRadius: tokens.borderRadiusMedium,
  },
  entry: {
    display: 'flex',
    gap: tokens.spacingHorizontalS,
    alignItems: 'center',
    minHeight: '28px',
    padding: `${tokens.spacingVerticalXXS} ${tokens.spacingHorizontalS}`,
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
    ':focus': MARKED,
  },
  icon: { flexShrink: 0 },
  name: { ...WHOLE_NAME, flexGrow: 1 },
  date: { flexShrink: 0, color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
  chosen: MARKED,
});

const TITLES = { open: 'Open a file', save: 'Save as', folder: 'Choose a folder' } as const;
const ACTIONS = { open: 'Open', save: 'Save', folder: 'Choose this folder' } as const;

/** Shows the host's file dialogs. Several are shown one after another. */
export function FileDialogs() {
  const [waiting, setWaiting] = useState<PageDialog[]>([]);
  const host = globalThis.api?.fileDialog;
  useEffect(() => host?.onOpened((dialog) => setWaiting((before) => [...before, dialog])), [host]);
  const [dialog] = waiting;
  if (!host || !dialog) return null;
  const close = (): void => setWaiting((before) => before.filter(({ id }) => id !== dialog.id));
  return <FileDialog key={dialog.id} host={host} dialog={dialog} onClose={close} />;
}

interface FileDialogProps {
  host: HostApi['fileDialog'];
  dialog: PageDialog;
  onClose: () => void;
}

function FileDialog({ host, dialog: { id, mode, multiple, ...offered }, onClose }: FileDialogProps) {
  const styles = useStyles();
  const [{ folder, cameFrom }, setShown] = useState({ folder: offered.folder, cameFrom: '' });
  const [chosen, setChosen] = useState<string[]>([]);
  const [typed, setName] = useState<string>();
  const { failure, run } = useAction();
  const { show: ask, dialog: question } = useDialog();
  const nameBox = useRef<HTMLInputElement>(null);

  const name = typed ?? freeName(offered.name, folder.entries);
  const standsOn = folder.entries.find(({ path }) => path === cameFrom) ?? folder.entries[0];

  const show = (next: FolderListing): void => {
    setShown({ folder: next, cameFrom: folder.path });
    setChosen([]);
  };
  const open = (path: string) => run(async () => show(await host.listFolder(id, path)));
  const finish = (paths: string[]) =>
    run(async () => {
      await host.answer(id, paths, name);
      onClose();
    });
  const cancel = (): void => {
    // Whoever gives up needn't know that it failed.
    host.answer(id, []).catch(() => undefined);
    onClose();
  };
  const take = ({ isFolder, path, ...entry }: Entry): void => {
    if (isFolder) return void open(path);
    if (mode === 'open') return void finish([...new Set([...chosen, path])]);
    setName(freeName(entry.name, folder.entries));
    focusOn(nameBox.current);
  };
  const askForFolder = (): void =>
    ask((frame) => (
      <ActionDialog
        {...frame}
        title="New folder"
        fields={[{ key: 'name', label: 'Name', required: true, span: 2 }]}
        primaryLabel="Create"
        noSuccess
        onSubmit={async (values) => show(await host.makeFolder(id, folder.path, values.name ?? ''))}
      />
    ));

  return (
    <>
      <PlainDialog
        open
        onOpenChange={cancel}
        title={TITLES[mode]}
        maxWidth={640}
        actions={
          <>
            <Button onClick={cancel}>Cancel</Button>
            <ReasonButton
              {...FINISHES}
              appearance="primary"
              whyNot={
                (mode === 'open' && chosen.length === 0 && 'Choose a file first.') ||
                (mode === 'save' && !name.trim() && 'Give the file a name first.')
              }
              onClick={() => void finish(mode === 'open' ? chosen : [folder.path])}
            >
              {ACTIONS[mode]}
            </ReasonButton>
          </>
        }
      >
        <div className={styles.way}>
          <Button
            appearance="subtle"
            icon={<ArrowUpRegular />}
            aria-label="One folder up"
            disabled={!folder.parent}
            onClick={() => folder.parent && void open(folder.parent)}
          />
          <span className={styles.path}>{folder.path}</span>
          {mode !== 'open' && (
            <Button className={styles.addFolder} icon={<FolderAddRegular />} onClick={askForFolder}>
              New folder
            </Button>
          )}
        </div>
        <div className={styles.columns}>
          <div className={styles.places} {...useArrowNavigationGroup({ axis: 'both' })}>
            {folder.places.map((place) => (
              <Button
                key={place.path}
                appearance="subtle"
                className={styles.place}
                onClick={() => void open(place.path)}
              >
                {place.name}
              </Button>
            ))}
          </div>
          <div key={folder.path} className={styles.files}>
            {standsOn ? (
              <List
                navigationMode="items"
                selectionMode={multiple ? 'multiselect' : 'single'}
                selectedItems={chosen}
                onSelectionChange={(_event, { selectedItems }) => setChosen(selectedItems.map(String))}
                aria-label="Files and folders"
                onKeyDownCapture={goByLetters}
                // The second click of a double click on a folder meets what that holds.
                onClickCapture={(event) => event.detail > 1 && event.stopPropagation()}
              >
                {folder.entries.map((entry) => (
                  <ListItem
                    key={entry.path}
                    ref={entry === standsOn ? standHere : undefined}
                    value={entry.path}
                    checkmark={multiple && !entry.isFolder ? undefined : null}
                    disabledSelection={entry.isFolder}
                    className={mergeClasses(styles.entry, chosen.includes(entry.path) && styles.chosen)}
                    onFocus={() => !multiple && setChosen(entry.isFolder ? [] : [entry.path])}
                    onClick={() => (entry.isFolder || mode === 'save') && take(entry)}
                    onKeyDown={(event) => {
                      if (event.key !== 'Enter') return;
                      event.preventDefault();
                      take(entry);
                    }}
                    onDoubleClick={() => chosen.includes(entry.path) && take(entry)}
                  >
                    {entry.isFolder ? (
                      <FolderRegular className={styles.icon} />
                    ) : (
                      <DocumentRegular className={styles.icon} />
                    )}
                    <span className={styles.name}>{entry.name}</span>
                    {!entry.isFolder && (
                      <span className={styles.date}>{formatDateTime(new Date(entry.changedAt).toISOString())}</span>
                    )}
                  </ListItem>
                ))}
              </List>
            ) : (
              <EmptyState ref={standHere} text="Nothing to show here." icon={<FolderRegular />} />
            )}
          </div>
        </div>
        {failure && <NoticeBar intent="error">{failure}</NoticeBar>}
        {mode === 'save' && (
          <Field label="File name">
            <Input
              ref={nameBox}
              value={name}
              onChange={(_event, { value }) => setName(value)}
              onFocus={({ target }) => target.setSelectionRange(0, target.value.length - endingOf(target.value).length)}
              onKeyDown={({ key }) => key === 'Enter' && void finish([folder.path])}
            />
          </Field>
        )}
      </PlainDialog>
      {question}
    </>
  );
}

/** The `ref` of where the keyboard goes on in a folder that has just been opened: out of an empty one, to what comes next. */
const standHere = (place: HTMLElement | null): void =>
  queueMicrotask(() =>
    focusOn(place?.matches('li') ? place : place?.closest('[role=dialog]')?.querySelector('input, [data-finishes]')),
  );

/** The part of a name that says what kind of file it is. */
const endingOf = (name: string): string => /\.[^.]*$/.exec(name)?.[0] ?? '';

/** No file is replaced, so the list that somebody saves each month gets a number. */
function freeName(wanted: string, there: readonly Entry[]): string {
  const ending = endingOf(wanted);
  const stem = wanted.slice(0, wanted.length - ending.length);
  let name = wanted;
  for (let n = 2; there.some((entry) => entry.name === name); n++) name = `${stem} (${n})${ending}`;
  return name;
}
