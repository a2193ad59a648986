import type { ReactNode } from 'react';
import { Button } from '@fluentui/react-components';
import { NoticeBar } from '#kit';
import { MainWithSide } from '#kit/page/MainWithSide';
import type { Backups } from './useBackups';

interface BackupPageProps {
  side: ReactNode;
  /** Given by pages that list backups or show their settings. */
  backups?: Pick<Backups, 'failure' | 'reload'>;
  children: ReactNode;
}

/** How every backup page is laid out. */
export function BackupPage({ side, backups, children }: BackupPageProps) {
  return (
    <MainWithSide side={side} data-tour="sync-content">
      {backups?.failure && (
        <NoticeBar intent="error" actions={<Button onClick={() => void backups.reload()}>Try again</Button>}>
          {backups.failure}
        </NoticeBar>
      )}
      {children}
    </MainWithSide>
  );
}
