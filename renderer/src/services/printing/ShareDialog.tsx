/*
 * Shows a grid of buttons, one for each channel that is offered for the given content. A channel's
 * name is at once its React key, its caption and the key to its icon. A click closes the dialog
 * and then starts the sending, whose outcome nothing here waits for.
 */
import type { ReactElement } from 'react';
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import {
  AppsListRegular,
  ChatRegular,
  DocumentPdfRegular,
  ImageRegular,
  LinkRegular,
  MailRegular,
  PhoneChatRegular,
} from '@fluentui/react-icons';
import { PlainDialog, type DialogState } from '#kit';
import { SHARE_CHANNELS, share, type Shared } from './sharing';

/**
 * The keys have to match the channel names exactly. Any string is accepted as a key, so a renamed
 * channel would lose its icon without a type error.
 */
const ICONS: Record<string, ReactElement> = {
  WhatsApp: <ChatRegular />,
  Email: <MailRegular />,
  SMS: <PhoneChatRegular />,
  'Share Image': <ImageRegular />,
  'Copy Link': <LinkRegular />,
  'Download PDF': <DocumentPdfRegular />,
  'More Apps': <AppsListRegular />,
};

/**
 * The zero minimums let the three columns stay equally wide even if a caption is longer than its
 * share.
 */
const useStyles = makeStyles({
  channels: {
    display: 'grid',
    gridTemplateColumns: 'repeat(3, minmax(0, 1fr))',
    gap: tokens.spacingHorizontalS,
  },
  channel: {
    flexDirection: 'column',
    gap: tokens.spacingVerticalS,
    minWidth: 0,
    paddingBlock: tokens.spacingVerticalM,
  },
  icon: { marginInline: 0 },
});

interface ShareDialogProps extends Shared, DialogState {}

/** Offers the ways to send a document or a card to somebody. */
export function ShareDialog({ open, onOpenChange, ...shared }: ShareDialogProps) {
  const styles = useStyles();
  const close = (): void => onOpenChange(false);
  // A channel without an `isOffered` test is shown for all content. An empty subject gives “Share
  // document”.
  return (
    <PlainDialog
      open={open}
      onOpenChange={onOpenChange}
      title={`Share ${shared.subject || 'document'}`}
      maxWidth={480}
      actions={<Button onClick={close}>Close</Button>}
    >
      <div className={styles.channels}>
        {SHARE_CHANNELS.filter(({ isOffered }) => isOffered?.(shared) ?? true).map((channel) => (
          <Button
            key={channel.name}
            className={styles.channel}
            icon={{ className: styles.icon, children: ICONS[channel.name] }}
            onClick={() => {
              close();
              void share(channel, shared);
            }}
          >
            {channel.name}
          </Button>
        ))}
      </div>
    </PlainDialog>
  );
}
