import { useEffect, useRef, useState, type FormEvent, type ReactElement, type ReactNode } from 'react';
import {
  Button,
  Checkbox,
  DialogBody,
  DialogContent,
  DialogTitle,
  Portal,
  Radio,
  RadioGroup,
  makeStyles,
  mergeClasses,
  tokens,
  type ButtonProps,
} from '@fluentui/react-components';
import { BarcodeScannerRegular, DiamondDismissFilled, TagRegular, WarningFilled } from '@fluentui/react-icons';
import { formatNum, priceRs } from '#data/books';
import {
  ActionDialog,
  ButtonRow,
  CARD,
  DialogFrame,
  FINISHES,
  ReasonButton,
  focusOn,
  useToastPlace,
  type DialogState,
} from '#kit';
import { OUT_OF_STOCK, UNTIL_RESTOCKED } from '#shared/rules/stock';
import { moneyProblem } from '#shared/rules/typedFigures';
import type { EntryState } from '../billState';
import { priceQuestionTexts, type PriceChange } from '../priceChanges';

const useStyles = makeStyles({
  surface: { maxWidth: 'min(460px, calc(100cqi - 32px))', boxSizing: 'border-box' },
  title: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS },
  icon: { display: 'flex', flexShrink: 0, fontSize: tokens.fontSizeHero700 },
  warning: { color: tokens.colorStatusWarningForeground3 },
  // Over the tiles beneath the rows, where it hides nothing that the sale needs.
  beside: {
    position: 'fixed',
    insetInlineStart: tokens.spacingHorizontalL,
    boxSizing: 'border-box',
    display: 'grid',
    gap: tokens.spacingVerticalS,
    width: `min(360px, 100vw - 2 * ${tokens.spacingHorizontalL})`,
    padding: tokens.spacingHorizontalL,
    ...CARD,
    boxShadow: tokens.shadow28,
  },
  heading: { flexGrow: 1, fontSize: tokens.fontSizeBase500, fontWeight: tokens.fontWeightSemibold },
  error: { color: tokens.colorStatusDangerForeground1 },
  question: { color: tokens.colorBrandForeground1 },
  subtitle: { color: tokens.colorNeutralForeground3, marginBottom: tokens.spacingVerticalS, overflowWrap: 'anywhere' },
  text: { overflowWrap: 'anywhere' },
  list: { display: 'flex', flexDirection: 'column', marginTop: tokens.spacingVerticalXS },
  change: { fontVariantNumeric: 'tabular-nums' },
  old: { color: tokens.colorNeutralForeground3 },
});

interface NoticeProps {
  /** Called when the notice is closed otherwise than by its buttons, as with Escape. */
  onDismiss: () => void;
  title: string;
  look: 'error' | 'question';
  icon: ReactElement;
  children: ReactNode;
  /** A `FirstButton` among them gets the focus. */
  buttons: ReactNode;
  onSubmit?: () => void;
}

/** A question or a notice during a sale. Enter gives the answer that changes nothing. */
function Notice({ onDismiss, title, look, icon, children, buttons, onSubmit }: NoticeProps) {
  const styles = useStyles();
  const submit = (event: FormEvent): void => {
    event.preventDefault();
    onSubmit?.();
  };
  return (
    <DialogFrame
      modalType={look === 'question' ? 'modal' : 'alert'}
      open
      onClose={onDismiss}
      className={styles.surface}
    >
      <form onSubmit={submit}>
        <DialogBody>
          <DialogTitle className={styles.title} action={null}>
            <span className={mergeClasses(styles.icon, styles[look])}>{icon}</span>
            {title}
          </DialogTitle>
          <DialogContent className={styles.text}>{children}</DialogContent>
          <ButtonRow fluid>{buttons}</ButtonRow>
        </DialogBody>
      </form>
    </DialogFrame>
  );
}

/**
 * The button that has the focus at first: the only one, or the one that changes nothing. The key for saving presses it only
 * where it says so: a question what was meant isn't answered by a key that was pressed for something else.
 */
function FirstButton(props: ButtonProps) {
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    queueMicrotask(() => focusOn(button.current));
  }, []);
  return <Button ref={button} size="large" appearance="primary" {...props} />;
}

interface PosOutOfStockDialogProps extends DialogState {
  itemName: string;
  /** How many there are, if any. */
  left?: string | undefined;
}

export function PosOutOfStockDialog({ onOpenChange, itemName, left: leftAtFirst }: PosOutOfStockDialogProps) {
  // A sync may bring more while this is read.
  const [left] = useState(leftAtFirst);
  const close = (): void => onOpenChange(false);
  return (
    <Notice
      onDismiss={close}
      title={left ? `Only ${left} in stock` : 'Stock is empty'}
      look="error"
      icon={<DiamondDismissFilled />}
      buttons={
        <FirstButton {...FINISHES} onClick={close}>
          OK
        </FirstButton>
      }
    >
      <b>{itemName}</b> {left ? `— ${UNTIL_RESTOCKED}` : OUT_OF_STOCK}
    </Notice>
  );
}

/**
 * Asks what a figure means, and takes it back if that isn't answered. Only the arrow keys or Tab lead to an answer: whoever
 * types on without a look at the screen gives none.
 */
export function PosOfWhichDialog({ figure, meanings, answer }: NonNullable<EntryState['ofWhich']>) {
  const beforeFirst = useRef<HTMLSpanElement>(null);
  useEffect(() => queueMicrotask(() => focusOn(beforeFirst.current)), []);
  return (
    <Notice
      onDismiss={() => answer()}
      title={`What does ${figure} mean?`}
      look="question"
      icon={<BarcodeScannerRegular />}
      buttons={
        <>
          <span ref={beforeFirst} tabIndex={-1} />
          {meanings.map((meant) => (
            <Button key={meant.says} size="large" onClick={() => answer(meant)}>
              {meant.says}
            </Button>
          ))}
        </>
      }
    >
      Choose with Tab, then press Enter.{' '}
      {meanings.some(({ kept }) => kept) && 'From now on, this till takes figures that way. '}
      {!meanings.some(({ piece }) => piece) && `${figure}* always counts the next item. `}What you scan meanwhile waits
      for the answer.
    </Notice>
  );
}

interface PosPaidNowDialogProps extends DialogState {
  label: string;
  /** Tells what an amount does to the bill. */
  outcomeOf: (received: string) => string;
  onTake: (received: string) => void;
}

/** A bill on credit has no box for money. Whoever pays some all the same types it here. */
export function PosPaidNowDialog({ label, outcomeOf, onTake, ...frame }: PosPaidNowDialogProps) {
  return (
    <ActionDialog
      {...frame}
      maxWidth={420}
      title="What is paid in cash now?"
      subtitle="This bill is on credit. The rest stays owed."
      fields={[
        {
          key: 'received',
          label,
          type: 'number',
          prefix: 'Rs',
          noNegative: true,
          problem: moneyProblem,
          hint: ({ received = '' }) => outcomeOf(received),
        },
      ]}
      primaryLabel="Save"
      noSuccess
      onSubmit={({ received = '' }) => onTake(received)}
    />
  );
}

interface PosLowStockDialogProps extends Omit<PosOutOfStockDialogProps, 'open'> {
  remainingQty: number;
  unitShort: string;
}

const READING_MS = 1000;

/**
 * It stops nobody: the cursor stays in the sale, and the notice goes with the next key or click, once there was time to
 * read it.
 */
export function PosLowStockDialog({ onOpenChange, itemName, remainingQty, unitShort }: PosLowStockDialogProps) {
  const styles = useStyles();
  // As high as the toasts, which leave the buttons of the sale free.
  const { vertical } = useToastPlace();
  useEffect(() => {
    const goOn = new AbortController();
    const close = (): void => onOpenChange(false);
    const reading = setTimeout(() => {
      for (const event of ['keydown', 'pointerdown'])
        addEventListener(event, close, { capture: true, signal: goOn.signal });
    }, READING_MS);
    return () => {
      clearTimeout(reading);
      goOn.abort();
    };
  }, [onOpenChange]);
  return (
    // In a layer of its own, so that it lies over the toast of the same item where there is no room beside it.
    <Portal>
      <div role="alert" className={styles.beside} style={{ insetBlockEnd: vertical }}>
        <div className={styles.title}>
          <span className={mergeClasses(styles.icon, styles.warning)}>
            <WarningFilled />
          </span>
          <span className={styles.heading}>Low Stock Warning</span>
          <Button appearance="primary" onClick={() => onOpenChange(false)}>
            Got it
          </Button>
        </div>
        <div className={styles.text}>
          Stock for <b>{itemName}</b> is running low — only{' '}
          <b>
            {formatNum(remainingQty)} {unitShort}
          </b>{' '}
          left. Please restock this item soon.
        </div>
      </div>
    </Portal>
  );
}

interface PosSerialPickerDialogProps {
  open: boolean;
  itemName: string;
  available: readonly string[];
  /** Without a serial number, the item is sold without one. */
  onAnswer: (serial?: string) => void;
}

export function PosSerialPickerDialog({ itemName, available, onAnswer }: PosSerialPickerDialogProps) {
  const styles = useStyles();
  const [picked, setPicked] = useState<string>();
  const serial = picked !== undefined && available.includes(picked) ? picked : available[0];
  const skip = (): void => onAnswer();
  return (
    <Notice
      onDismiss={skip}
      title="Pick a Serial Number"
      look="question"
      icon={<BarcodeScannerRegular />}
      onSubmit={() => serial !== undefined && onAnswer(serial)}
      buttons={
        <>
          <Button {...(serial === undefined && FINISHES)} size="large" onClick={skip}>
            Skip
          </Button>
          <Button
            {...(serial !== undefined && FINISHES)}
            size="large"
            type="submit"
            appearance="primary"
            disabledFocusable={serial === undefined}
          >
            Use This Serial
          </Button>
        </>
      }
    >
      <div className={styles.subtitle}>{itemName}</div>
      {available.length > 0 ? (
        <RadioGroup
          className={styles.list}
          value={serial}
          onChange={(_, { value }) => setPicked(value)}
          aria-label="Serial numbers"
        >
          {available.map((number) => (
            <Radio key={number} value={number} label={number} />
          ))}
        </RadioGroup>
      ) : (
        'No available serial numbers left for this item — it will be added without one.'
      )}
    </Notice>
  );
}

interface PriceUpdateConfirmDialogProps {
  open: boolean;
  changes: readonly PriceChange[];
  /** The party whose own rates apply. */
  partyName: string | undefined;
  onConfirm: (itemIds: number[]) => void;
  onSkip: () => void;
}

export function PriceUpdateConfirmDialog({ changes, partyName, onConfirm, onSkip }: PriceUpdateConfirmDialogProps) {
  const styles = useStyles();
  const [ticked, setTicked] = useState(() => changes.map(({ itemId }) => itemId));
  const texts = priceQuestionTexts(changes, ticked.length, partyName);
  return (
    <Notice
      onDismiss={onSkip}
      title={texts.title}
      look="question"
      icon={<TagRegular />}
      buttons={
        <>
          <FirstButton {...FINISHES} appearance="secondary" onClick={onSkip}>
            {texts.skip}
          </FirstButton>
          <ReasonButton
            size="large"
            appearance="primary"
            whyNot={ticked.length === 0 && 'Tick at least one item.'}
            onClick={() => onConfirm(ticked)}
          >
            {texts.confirm}
          </ReasonButton>
        </>
      }
    >
      {texts.question}
      <div className={styles.list}>
        {changes.map(({ itemId, ofBox, ...change }) => (
          <Checkbox
            key={itemId}
            size="large"
            checked={ticked.includes(itemId)}
            onChange={(_, { checked }) =>
              setTicked(checked ? [...ticked, itemId] : ticked.filter((other) => other !== itemId))
            }
            label={
              <span className={styles.change}>
                {[change, ...(ofBox ? [ofBox] : [])].map(({ itemName, oldPrice, newPrice }) => (
                  <div key={itemName}>
                    {itemName}: <span className={styles.old}>{priceRs(oldPrice)}</span> → <b>{priceRs(newPrice)}</b>
                  </div>
                ))}
              </span>
            }
          />
        ))}
      </div>
    </Notice>
  );
}
