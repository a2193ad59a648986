import { Suspense, lazy, useDeferredValue, useState } from 'react';
import { Button } from '@fluentui/react-components';
import { DataTrendingRegular } from '@fluentui/react-icons';
import { loadCode } from '#device/connection';
import { Tip } from '../controls/Tip';
import { useOpener } from '../dialogs/dialogFocus';
import type { VisualizedList } from './Visualizer';
import type { DialogState } from '../dialogs/useTarget';

const Visualizer = lazy(async () => ({ default: (await loadCode(() => import('./Visualizer'))).Visualizer }));

/** The button that shows a list as a chart. */
export function GridVisualizeButton({ size = 'small', ...list }: VisualizedList & { size?: 'small' | 'medium' }) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <Tip content="Visualize this list" relationship="description">
        <Button
          appearance="subtle"
          size={size}
          icon={<DataTrendingRegular />}
          aria-label="Visualize"
          data-tour="grid-visualize"
          onClick={() => setOpen(true)}
        />
      </Tip>
      <DataVisualizerDialog {...list} open={open} onOpenChange={setOpen} />
    </>
  );
}

interface DataVisualizerDialogProps extends VisualizedList, DialogState {}

/** A list as a chart. While it is closed it loads nothing, asks for no rows and remembers no choices. */
export function DataVisualizerDialog({ open, onOpenChange, ...list }: DataVisualizerDialogProps) {
  const opener = useOpener(open);
  // Deferred, the dialog shows as soon as it is loaded; behind a fallback React would hold it back for 300 ms.
  const isDue = useDeferredValue(open);
  return (
    <Suspense>{open && isDue && <Visualizer {...list} opener={opener} onClose={() => onOpenChange(false)} />}</Suspense>
  );
}
