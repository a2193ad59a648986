import { useEffect, useState } from 'react';
import { Tooltip, type TooltipProps } from '@fluentui/react-components';

/** A tip under the pointer or at the focus. It makes way for what a click opens, where Fluent UI's own would stay. */
export function Tip({ off = false, ...props }: TooltipProps & { off?: boolean }) {
  const [isShown, setShown] = useState(false);
  useEffect(() => {
    if (!isShown) return;
    const hide = (): void => setShown(false);
    document.addEventListener('pointerdown', hide, true);
    return () => document.removeEventListener('pointerdown', hide, true);
  }, [isShown]);
  return (
    <Tooltip withArrow {...props} visible={isShown && !off} onVisibleChange={(_, { visible }) => setShown(visible)} />
  );
}
