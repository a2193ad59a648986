import type { ReactNode, Ref } from 'react';
import {
  MessageBar,
  MessageBarActions,
  MessageBarBody,
  MessageBarTitle,
  type MessageBarProps,
} from '@fluentui/react-components';

interface NoticeBarProps extends Omit<MessageBarProps, 'title'> {
  title?: string;
  ref?: Ref<HTMLDivElement>;
  /** Buttons at its end. */
  actions?: ReactNode;
}

/** A notice that stays on the page, with its whole text in sight however long that is. */
export const NoticeBar = ({ title, actions, children, ...bar }: NoticeBarProps) => (
  <MessageBar layout="multiline" {...bar}>
    <MessageBarBody>
      {title && <MessageBarTitle>{title}</MessageBarTitle>}
      {children}
    </MessageBarBody>
    {actions && <MessageBarActions>{actions}</MessageBarActions>}
  </MessageBar>
);
