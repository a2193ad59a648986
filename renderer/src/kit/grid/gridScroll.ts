import { useLayoutEffect, useRef, useState, type CSSProperties, type RefObject } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { heightUnderToasts, onToastsMoved } from '../toasts/underToasts';
import { USUAL_TEXT } from '../theme/textSize';
import { TOPBAR_HEIGHT } from '../window/layout';
import { WINDOW_HEIGHT, pageZoom } from '../window/pageZoom';
import { CARD } from '../theme/card';

/** A box as wide as the text is high, so that the observer also sees a change of the text size. */
function addTextProbe(element: HTMLElement): HTMLElement {
  const probe = document.createElement('span');
  probe.setAttribute('aria-hidden', 'true');
  probe.style.cssText = 'position:absolute;top:0;width:1em;height:1px;visibility:hidden';
  element.append(probe);
  return probe;
}

/** Holds the rows. It adds to what can be scrolled, not to the height: a short list would grow under the toasts. */
export const SCROLLS_CLEAR = {
  position: 'relative',
  '::after': {
    content: '""',
    position: 'absolute',
    top: '100%',
    width: '1px',
    height: 'var(--under-toasts)',
  },
} as const;

const useStyles = makeStyles({
  scroller: {
    position: 'relative',
    flex: '0 1 auto',
    boxSizing: 'border-box',
    width: '100%',
    // In a page that isn't of fixed height a grid would grow past the window, and draw every row.
    maxHeight: `calc(${WINDOW_HEIGHT} - ${TOPBAR_HEIGHT + 32}px)`,
    overflow: 'auto',
    fontSize: tokens.fontSizeBase300,
    overscrollBehavior: 'contain',
  },
  framed: {
    ...CARD,
  },
});

/**
 * The box that a grid scrolls in, its inner width, how large the user's text size makes its text, and how much of its
 * foot lies under toasts. Rows in a `SCROLLS_CLEAR` can be scrolled above them.
 */
export function useGridScroll(minHeight: number, framed: boolean) {
  const styles = useStyles();
  const scroller = useRef<HTMLDivElement>(null);
  const [{ width, textScale, covered }, setSize] = useState({ width: 0, textScale: 1, covered: 0 });

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return undefined;
    const probe = addTextProbe(element);
    const measure = (): void => {
      const next = {
        width: element.clientWidth,
        textScale: probe.getBoundingClientRect().width / pageZoom() / USUAL_TEXT,
        covered: heightUnderToasts(element),
      };
      if (next.width > 0)
        setSize((last) =>
          last.width === next.width && last.textScale === next.textScale && last.covered === next.covered ? last : next,
        );
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    observer.observe(probe);
    const unfollow = onToastsMoved(measure);
    return () => {
      unfollow();
      observer.disconnect();
      probe.remove();
    };
  }, []);

  return {
    scroller,
    scrollerProps: {
      ref: scroller,
      className: mergeClasses(styles.scroller, framed && styles.framed),
      style: { minHeight, scrollPaddingBottom: covered, '--under-toasts': `${covered}px` } as CSSProperties,
      'data-tour': 'data-grid',
    },
    width,
    textScale,
    covered,
  };
}

/** Scrolls to the top when the search changes, so that its results show from the first one. */
export function useScrollToTop(scroller: RefObject<HTMLElement | null>, search: string | undefined): void {
  const last = useRef(search);
  useLayoutEffect(() => {
    if (last.current !== search) scroller.current?.scrollTo({ top: 0 });
    last.current = search;
  }, [scroller, search]);
}
