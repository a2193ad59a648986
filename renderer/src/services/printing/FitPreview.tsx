import { useLayoutEffect, useRef, useState, type ReactNode } from 'react';

/** Draws its content small enough to show all of it. The layout of the content stays as it is. */
export function FitPreview({ children }: { children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const [scale, setScale] = useState(1);

  useLayoutEffect(() => {
    const outer = frame.current;
    const inner = content.current;
    if (!outer || !inner) return undefined;
    const fit = (): void => {
      const { clientWidth, clientHeight } = outer;
      const { scrollWidth, scrollHeight } = inner;
      // A hidden frame has no size to fit.
      if (clientWidth && clientHeight && scrollWidth && scrollHeight)
        setScale(Math.min(1, clientWidth / scrollWidth, clientHeight / scrollHeight));
    };
    fit();
    const observer = new ResizeObserver(fit);
    observer.observe(outer);
    observer.observe(inner);
    return () => observer.disconnect();
  }, []);

  return (
    <div
      ref={frame}
      style={{
        width: '100%',
        height: '100%',
        overflow: 'hidden',
        display: 'flex',
        justifyContent: 'center',
        alignItems: 'flex-start',
      }}
    >
      <div ref={content} style={{ flex: 'none', transform: `scale(${scale})`, transformOrigin: 'top center' }}>
        {children}
      </div>
    </div>
  );
}
