import { useEffect, useEffectEvent } from 'react';

/** Answers false when there is nothing to go back to. Then the layer beneath is asked. */
type Back = () => boolean | void;

/** What lies over each other in this window, the top one last. */
const layers: Back[] = [];

/** While `isOpen`, the browser's Back button runs this instead of leaving what lies beneath, or the program. */
export function useBack(back: Back, isOpen = true): void {
  const run = useEffectEvent(back);
  useEffect(() => {
    if (!isOpen) return undefined;
    const layer: Back = () => run();
    layers.push(layer);
    return () => void layers.splice(layers.indexOf(layer), 1);
  }, [isOpen]);
}

const AHEAD = 'tavo.ahead';

/**
 * Has the Back button do what `useBack` says. For that, the page stays one entry of the browser's history ahead of
 * itself. `mayLeave` is asked when nothing is left to go back to.
 */
export function followBackButton(mayLeave: () => boolean): () => void {
  // Not before the user has touched the page: browsers pass over what a page adds by itself.
  const goAhead = (): void => {
    if (history.state !== AHEAD) history.pushState(AHEAD, '');
  };
  const answer = (): void => {
    if (history.state === AHEAD) return;
    const isDone = closeList() || layers.toReversed().some((back) => back() !== false);
    if (isDone || !mayLeave()) history.forward();
    else history.back();
  };
  addEventListener('popstate', answer);
  addEventListener('click', goAhead, true);
  addEventListener('keydown', goAhead, true);
  return () => {
    removeEventListener('popstate', answer);
    removeEventListener('click', goAhead, true);
    removeEventListener('keydown', goAhead, true);
  };
}

/** Closes the menu, list or popover that has the focus, as Escape does, and answers whether there was one. */
function closeList(): boolean {
  const open = document.activeElement?.closest('[role=menu], [role=combobox][aria-expanded=true], .fui-PopoverSurface');
  if (open) document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  return Boolean(open);
}
