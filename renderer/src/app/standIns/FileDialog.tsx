/*
 * Draws the dialogs in which the host asks for files to open, a name to save under, or a folder.
 * Requests wait in a queue, and the first one is on screen until it is answered or cancelled. The
 * host reads the folders: each move asks it for a listing, which then replaces the one shown.
 * Those moves and the final answer share one guard, which drops outdated listings and failures.
 * The host gets the chosen paths together with a file name, and an empty list of paths when the
 * user cancels.
 */
import { Button, Field, Input, makeStyles, tokens, useArrowNavigationGroup } from '@fluentui/react-components';
import { ArrowUpRegular, FolderAddRegular, FolderRegular } from '@fluentui/react-icons';
import { useEffect, useRef, useState } from 'react';
import { lastSegment } from '#basics/lastSegment';
import { toggled } from '#basics/toggled';
import type { FolderListing, HostApi, PageDialog } from '#bridge/channels';
import {
  ActionDialog,
  EmptyState,
  FINISHES,
  LINE,
  NoticeBar,
  PlainDialog,
  ReasonButton,
  WHOLE_NAME,
  focusOn,
  reasonOf,
  useDialog,
  windowUpTo,
} from '#kit';
import { FileList, type Entry } from './FileList';

/**
 * The fixed height of the columns gives FileList, which fills its parent, something to scroll in.
 * In narrow windows the places become a wrapping row above the files.
 */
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
  place: { flexShrink: 0, justifyContent: 'flex-start', minWidth: 0, textAlign: 'start', overflowWrap: 'anywhere' },
  files: { border: LINE, borderRadius: tokens.borderRadiusMedium, overflow: 'hidden' },
});

const TITLES = { open: 'Open a file', save: 'Save as', folder: 'Choose a folder' } as const;

/** Shows the host's file dialogs. Several are shown one after another. */
export function FileDialogs() {
  const [waiting, setWaiting] = useState<PageDialog[]>([]);
  const host = globalThis.api?.fileDialog;
  // Appends through the updater function, so two requests that arrive before the next render both
  // stay in the queue.
  useEffect(() => host?.onOpened((dialog) => setWaiting((before) => [...before, dialog])), [host]);
  const [dialog] = waiting;
  if (!host || !dialog) return null;
  // Removes by id instead of dropping the first, so a second call for the same dialog can't
  // discard the one behind it.
  const close = (): void => setWaiting((before) => before.filter(({ id }) => id !== dialog.id));
  // The key gives the next request a fresh component. Without it, the folder, choice and typed
  // name of the previous dialog would carry over.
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
  // Stays undefined until the user types or takes a file. An emptied box therefore stays empty
  // instead of falling back to the offered name.
  const [typed, setName] = useState<string>();
  const [failure, setFailure] = useState('');
  const latest = useRef<Promise<unknown>>(undefined);
  const { show: ask, dialog: question } = useDialog();
  const nameBox = useRef<HTMLInputElement>(null);

  const { parent } = folder;
  // The list marks one of the folders in it, and that isn't the one that is chosen.
  const actions = { open: 'Open', save: 'Save', folder: `Choose “${lastSegment(folder.path) || folder.path}”` };
  const endings = offered.filters.flatMap(({ extensions }) => extensions);
  // Worked out on each render, so the offered name gets its number from the folder now shown,
  // while a typed name stays as it is.
  const name = typed ?? freeName(offered.name, folder.entries);

  const show = (next: FolderListing): void => {
    // The folder being left becomes the starting point of the list: going up from "/a/b" to "/a"
    // puts the keyboard on "b". If the new listing doesn't hold it, the list starts at its first
    // entry.
    setShown({ folder: next, cameFrom: folder.path });
    // The chosen paths belong to the folder that was left, so they must not be sent from this one.
    setChosen([]);
  };
  /** A slow disk may answer when its user has gone elsewhere already: what was begun last counts. */
  const follow = <Answer,>(work: Promise<Answer>, then: (answer: Answer) => void): void => {
    // Promises are compared by identity. If folder A is asked for and then B, A's late listing or
    // failure no longer matches and is ignored.
    latest.current = work;
    setFailure('');
    work.then(
      (answer) => latest.current === work && then(answer),
      (error: unknown) => latest.current === work && setFailure(reasonOf(error)),
    );
  };
  const open = (path: string): void => follow(host.listFolder(id, path), show);
  // Closes only after the host has accepted the answer; a failure leaves the dialog open with its
  // reason. Closing is chained to the answer itself, so it happens even if another request has
  // begun since.
  const finish = (paths: string[]): void => follow(host.answer(id, paths, name).then(onClose), () => undefined);
  const cancel = (): void => {
    // Whoever gives up needn't know that it failed.
    host.answer(id, []).catch(() => undefined);
    // Doesn't wait for the host, so the dialog goes away at once.
    onClose();
  };
  const take = ({ isFolder, path, ...entry }: Entry): void => {
    if (isFolder) return open(path);
    // The entry may already be among the chosen ones: "a" and "b" chosen with "b" taken sends each
    // path once.
    if (mode === 'open') return finish([...new Set([...chosen, path])]);
    // Taking an existing "Sales.csv" while saving suggests "Sales (2).csv", because the taken name
    // is in this folder.
    setName(freeName(entry.name, folder.entries));
    focusOn(nameBox.current);
  };
  const click = (entry: Entry): void => {
    // One click is enough to enter a folder or to take over a name for saving. Where a single file
    // is opened, onReach has already chosen it as it got the focus, so the click adds nothing.
    if (entry.isFolder || mode === 'save') take(entry);
    else if (multiple) setChosen(toggled(chosen, entry.path));
  };
  // The new listing goes straight to show, not through follow, so a failure here doesn't reach the
  // notice of this dialog.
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

  // Dismissing the dialog through onOpenChange counts as Cancel, so the host is answered then too.
  // The key on the files area remounts the list for each folder path, which makes it take the
  // keyboard again.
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
              whyNot={mode === 'open' && chosen.length === 0 && 'Choose a file first.'}
              onClick={() => finish(mode === 'open' ? chosen : [folder.path])}
            >
              {actions[mode]}
            </ReasonButton>
          </>
        }
      >
        <div className={styles.way}>
          <Button
            appearance="subtle"
            icon={<ArrowUpRegular />}
            aria-label="One folder up"
            disabled={!parent}
            onClick={() => parent && open(parent)}
          />
          <span className={styles.path}>{folder.path}</span>
          {mode === 'folder' && (
            <Button className={styles.addFolder} icon={<FolderAddRegular />} onClick={askForFolder}>
              New folder
            </Button>
          )}
        </div>
        <div className={styles.columns}>
          <div className={styles.places} {...useArrowNavigationGroup({ axis: 'both' })}>
            {folder.places.map((place) => (
              <Button key={place.path} appearance="subtle" className={styles.place} onClick={() => open(place.path)}>
                {place.name}
              </Button>
            ))}
          </div>
          <div key={folder.path} className={styles.files}>
            {folder.entries.length > 0 ? (
              <FileList
                entries={folder.entries}
                startsAt={cameFrom}
                chosen={chosen}
                onReach={({ isFolder, path }) => !multiple && setChosen(isFolder ? [] : [path])}
                onClick={click}
                onTake={take}
              />
            ) : (
              <EmptyState
                ref={goOn}
                text="Nothing to show here."
                hint={endings.length > 0 ? `Only these files show: ${endings.join(', ')}` : undefined}
                icon={<FolderRegular />}
              >
                {mode === 'open' && parent && <Button onClick={() => open(parent)}>Go back up</Button>}
              </EmptyState>
            )}
          </div>
        </div>
        {failure && <NoticeBar intent="error">{failure}</NoticeBar>}
        {mode === 'save' && (
          <Field label="File name">
            <Input
              ref={nameBox}
              value={name}
              onChange={(_event, { value }) => {
                setName(value);
                // The last failure may have been about the name that is now being changed.
                setFailure('');
              }}
              onFocus={({ target }) => target.setSelectionRange(0, target.value.length - endingOf(target.value).length)}
              onKeyDown={({ key }) => key === 'Enter' && finish([folder.path])}
            />
          </Field>
        )}
      </PlainDialog>
      {question}
    </>
  );
}

/** The `ref` of what an empty folder shows. The keyboard goes on to its button, or to what comes next in the dialog. */
const goOn = (empty: HTMLElement | null): void =>
  queueMicrotask(() =>
    focusOn(empty?.querySelector('button') ?? empty?.closest('[role=dialog]')?.querySelector('input, [data-finishes]')),
  );

/** The part of a name that says what kind of file it is. */
const endingOf = (name: string): string => /\.[^.]*$/.exec(name)?.[0] ?? '';

/** No file is replaced, so the list that somebody saves each month gets a number. */
function freeName(wanted: string, there: readonly Entry[]): string {
  const ending = endingOf(wanted);
  // Counts from the front because a name without an ending would make a negative index 0, and the
  // stem would be lost.
  const stem = wanted.slice(0, wanted.length - ending.length);
  let name = wanted;
  // Numbering starts at 2: with "Sales.csv" and "Sales (2).csv" there, the result is "Sales
  // (3).csv". Names are compared exactly, including upper and lower case.
  for (let n = 2; there.some((entry) => entry.name === name); n++) name = `${stem} (${n})${ending}`;
  return name;
}
