import { useEffect, useState, type ComponentType, type FunctionComponent } from 'react';

/**
 * A page or form whose code is fetched when it is first shown. Unlike `lazy`, which React holds back for 300 ms behind
 * its fallback, it shows the moment it has come.
 */
export function onFirstUse<Props extends object>(load: () => Promise<ComponentType<Props>>): FunctionComponent<Props> {
  let loaded: ComponentType<Props> | undefined;

  return function OnFirstUse(props) {
    const [{ Shown }, setState] = useState({ Shown: loaded });
    useEffect(() => {
      if (Shown) return;
      load().then(
        (component) => setState({ Shown: (loaded = component) }),
        // Thrown from an update, it reaches the page's error boundary.
        (error: unknown) =>
          setState(() => {
            throw error;
          }),
      );
    }, [Shown]);
    return Shown ? <Shown {...props} /> : <span hidden aria-busy />;
  };
}
