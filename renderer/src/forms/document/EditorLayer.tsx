/*
 * Opens the document editor over the whole window, once it is settled which unsaved drafts go into
 * it. For a new document the drafts left behind are taken first, and those of other authors are
 * asked about before an editor exists; a stored record skips both steps. Then one editor is
 * created, given what it needs from the page, and handed down through BillContext. Closing goes
 * through the question about unsaved changes to the editor's own `close`, and the editor reaches
 * `onClose` through a function that it was given.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { Portal, makeStyles, tokens, useModalAttributes } from '@fluentui/react-components';
import type { DocKey } from '#data/books';
import { createDraftKeeper, releaseDraft } from '#data/drafts/drafts';
import { useDraftAuthor } from '#data/drafts/useDraftAuthor';
import { usePermissions } from '#data/rights/usePermissions';
import { billKindOf, type KeptBill } from '../bill';
import { ConfirmDialog, ReturnFocus, notify, useBack, useDiscardQuestion, useOpener, useTarget } from '#kit';
import { untilItemsCame } from '#services/sync';
import { useScreenTour } from '#services/tours';
import { printInOffice } from '../bill/printReceipt';
import { focusWhenFree } from '../bill/views/focusWhenFree';
import { KeptBillQuestion } from '../bill/views/KeptBillQuestion';
import { BillContext } from '../bill/views/useBill';
import type { DraftAuthor } from '#shared/drafts/drafts';
import { createEditor, figuresOf, takeUnsaved, type DocRecord, type DocumentDraft, type Question } from './core';
import { EditorScreen } from './EditorScreen';

interface EditorLayerProps {
  docKey: DocKey;
  record?: DocRecord | null;
  onClose: () => void;
}

const useStyles = makeStyles({
  // Above the shell and a phone's detail page, beneath toasts, lists and dialogs.
  place: { zIndex: 1100 },
  layer: {
    position: 'fixed',
    inset: 0,
    display: 'flex',
    flexDirection: 'column',
    paddingTop: 'env(safe-area-inset-top)',
    paddingBottom: 'env(safe-area-inset-bottom)',
    backgroundColor: tokens.colorNeutralBackground2,
    outlineStyle: 'none',
    // The tabs are where the top bar is, which moves the window when it is dragged.
    WebkitAppRegion: 'no-drag',
  },
});

/**
 * The open editor. Its drafts are gone when it closes. New ones that were open when something else ended it, such as a
 * crash or a sign-out, are there again when it next opens for a new document.
 */
export function EditorLayer(props: EditorLayerProps) {
  const { docKey, record } = props;
  const author = useDraftAuthor();
  // Undefined means that the drafts are still on their way, and nothing is drawn until they come.
  // A stored record begins with an empty list, so its editor opens at once.
  const [found, setFound] = useState<readonly KeptBill<DocumentDraft>[] | undefined>(record ? [] : undefined);
  const isNew = !record;
  useEffect(() => {
    let isGone = false;
    const begin = (left: readonly KeptBill<DocumentDraft>[]): void => {
      // The drafts can arrive after the layer has closed or the effect has begun anew. Nobody
      // would show them then, so each is released instead of being put into the state.
      if (isGone) return left.forEach(({ draft }) => releaseDraft(draft.id));
      setFound(left);
    };
    if (isNew) void takeUnsaved(docKey, author.id).then(begin);
    return () => {
      isGone = true;
    };
  }, [docKey, author.id, isNew]);
  if (!found) return null;
  const others = found.find((kept) => kept.author.id !== author.id);
  // OpenEditor uses `unsaved` only when it mounts. It must therefore wait until no draft of
  // another author is left in the list, since one that is added later would not reach the editor.
  if (!others) return <OpenEditor {...props} author={author} unsaved={found.map(({ draft }) => draft)} />;
  const kind = billKindOf(docKey);
  // Say A is signed in and the list holds two drafts of B. The first is asked about and the second
  // is `beside` it. A yes makes only the first one A's, so the second is asked about next. A no
  // takes both out of the list.
  const beside = found.filter((kept) => kept !== others && kept.author.id === others.author.id);
  // The key gives each draft a question of its own, so that nothing from the answer before carries
  // over to the next.
  return (
    <KeptBillQuestion
      key={others.draft.id}
      kept={others}
      what={`An unsaved ${kind.txnTitle.toLowerCase()}`}
      total={figuresOf(others.draft, kind).grandTotal}
      personId={author.id}
      beside={beside}
      onAnswer={(goesOn) =>
        setFound(
          goesOn
            ? found.map((kept) => (kept === others ? { ...kept, author } : kept))
            : found.filter((kept) => kept !== others && !beside.includes(kept)),
        )
      }
    />
  );
}

interface OpenEditorProps extends EditorLayerProps {
  author: DraftAuthor;
  unsaved: readonly DocumentDraft[];
}

function OpenEditor({ docKey, record, onClose, author, unsaved }: OpenEditorProps) {
  const styles = useStyles();
  const rights = usePermissions();
  const opener = useOpener(true);
  // Tab must not lead into the page that the editor covers.
  const { modalAttributes } = useModalAttributes({ trapFocus: true, legacyTrapFocus: true });
  const search = useRef<HTMLInputElement>(null);
  const focusSearch = useCallback((isItemAdded?: boolean) => focusWhenFree(search, isItemAdded), []);

  // The editor is created once but lives through many renders. It reads the rights and `onClose`
  // through this ref, because plain values would stay those of the first render.
  const latest = useRef({ rights, onClose });
  useEffect(() => {
    latest.current = { rights, onClose };
  });
  // A question is kept together with what follows a yes. `goOn` runs only when the dialog is
  // confirmed.
  const { target: asked, show: ask, dialog } = useTarget<{ question: Question; goOn: () => void }>();
  // The initializer keeps one editor for as long as this component is mounted; a new one on each
  // render would lose what was typed. A later `docKey` or `record` doesn't reach it, which is why
  // TxnFormDialog puts both into the key of the layer.
  const [editor] = useState(() =>
    createEditor(
      billKindOf(docKey),
      record,
      {
        printReceipt: printInOffice,
        notify,
        focusSearch,
        untilItemsCame,
        can: (...right) => latest.current.rights.can(...right),
        ask: (question, goOn) => ask({ question, goOn }),
        close: () => latest.current.onClose(),
        keeper: createDraftKeeper(docKey, author),
      },
      unsaved,
    ),
  );
  // What `start` answers is handed to React as the cleanup of this effect, so it must be a
  // function or nothing.
  useEffect(() => editor.start(), [editor]);
  useScreenTour('txn-form');
  const { discard, question } = useDiscardQuestion();
  // Whether something is unsaved is asked at the moment of closing, not when the screen was last
  // drawn.
  const close = (): void => discard(editor.hasUnsaved(), editor.close);
  // On a phone, a finger that slips along the edge is enough to go back.
  useBack(() => discard(editor.hasUnsaved(), editor.close, true));

  return (
    <Portal mountNode={{ className: styles.place }}>
      <div
        {...modalAttributes}
        role="dialog"
        aria-modal
        aria-label={editor.kind.txnTitle}
        tabIndex={-1}
        className={styles.layer}
      >
        <BillContext value={editor}>
          <EditorScreen editor={editor} searchRef={search} onClose={close} />
        </BillContext>
        {question}
        <ConfirmDialog {...dialog} title="" {...asked?.question} onConfirm={() => asked?.goOn()} />
        <ReturnFocus to={opener} />
      </div>
    </Portal>
  );
}
