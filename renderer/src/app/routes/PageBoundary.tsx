/*
 * Catches what a page throws while rendering and puts a notice in its place. The caught error is
 * the only state, and its kind decides the way out: code that didn't load needs the whole window
 * loaded again, while after a crash it is enough to clear the error.
 */
import { Button } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import { Component, type ReactNode } from 'react';
import { CodeNotLoaded } from '#kit';
import { NoticeCard } from './NoticeCard';

/**
 * Shows a notice in place of a page that has crashed or could not be loaded. The rest of the window goes on working.
 */
export class PageBoundary extends Component<{ children: ReactNode }, { error?: unknown }> {
  override state: { error?: unknown } = {};

  /**
   * React calls this when something below throws while rendering. Errors in event handlers or in
   * promises don't come here.
   */
  static getDerivedStateFromError = (error: unknown): { error: unknown } => ({ error });

  override render(): ReactNode {
    const { error } = this.state;
    // Undefined means that nothing has failed. Setting it again mounts the children afresh,
    // without their former state.
    if (error === undefined) return this.props.children;
    if (error instanceof CodeNotLoaded)
      return (
        <NoticeCard
          icon={<WarningRegular />}
          title="This page could not be loaded"
          action={<Button onClick={() => location.reload()}>Load TAVO again</Button>}
        >
          TAVO may have been updated, or the connection is down. What you had saved is safe.
        </NoticeCard>
      );
    return (
      <NoticeCard
        icon={<WarningRegular />}
        title="This page has stopped"
        action={<Button onClick={() => this.setState({ error: undefined })}>Open it again</Button>}
      >
        Something in it went wrong. What you had saved is safe; what you were typing here may be lost.
      </NoticeCard>
    );
  }
}
