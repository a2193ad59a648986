import { Button } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import { Component, type ReactNode } from 'react';
import { NoticeCard } from './NoticeCard';

interface PageBoundaryProps {
  children: ReactNode;
}

/** Keeps a fault in one page from taking the whole window with it. */
export class PageBoundary extends Component<PageBoundaryProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError = (): { failed: boolean } => ({ failed: true });

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children;
    return (
      <NoticeCard
        icon={<WarningRegular />}
        title="This page has stopped"
        action={<Button onClick={() => this.setState({ failed: false })}>Open it again</Button>}
      >
        Something in it went wrong. What you had saved is safe; what you were typing here may be lost.
      </NoticeCard>
    );
  }
}
