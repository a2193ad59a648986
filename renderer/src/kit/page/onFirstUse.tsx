import { useEffect, useState, type ComponentType, type FunctionComponent } from 'react';
import { loadCode } from '#device/connection';

/** The code of a page couldn't be loaded: the network is down, or the server has only newer files by now. */
export class CodeNotLoaded extends Error {}

const loads: (() => Promise<unknown>)[] = [];

/** Fetches the code of all pages, and then of what they open, before the network may be gone. */
export async function fetchAhead(): Promise<void> {
  for (const load of loads) await load().catch(() => undefined);
}

/**
 * A page or form whose code is fetched when it is first shown. Unlike `lazy`, which React holds back for 300 ms behind
 * its fallback, it shows the moment it has come. A dialog keeps the shortcuts from the page under it already before.
 */
export function onFirstUse<Props extends object>(load: () => Promise<ComponentType<Props>>): FunctionComponent<Props> {
  loads.push(load);
  let loaded: ComponentType<Props> | undefined;

  return function OnFirstUse(props) {
    const [{ Shown }, setState] = useState({ Shown: loaded });
    useEffect(() => {
      if (Shown) return;
      loadCode(load).then(
        (component) => setState({ Shown: (loaded = component) }),
        // Thrown from an update, it reaches the page's error boundary.
        (cause: unknown) =>
          setState(() => {
            throw new CodeNotLoaded('The code of a page could not be loaded', { cause });
          }),
      );
    }, [Shown]);
    const isDialog = 'open' in props && props.open === true;
    return Shown ? <Shown {...props} /> : <span hidden aria-busy aria-modal={isDialog || undefined} />;
  };
}
