import { useLayoutEffect, useRef, useState, type ReactNode } from 'react';

/** Draws its content small enough to show all of it. The layout of the content stays as it is. */
export function FitPreview({ children }: { children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const [scale, setScale] = useState(1);

  useLayoutEffect(() => {
    const [outer, inner] = [frame.current, content.current];
    if (!outer || !inner) return undefined;
    const fit = (): void => {
      const sizes = [outer.clientWidth, inner.scrollWidth, outer.clientHeight, inner.scrollHeight] as const;
      // A hidden frame has no size to fit.
      if (!sizes.includes(0)) setScale(Math.min(1, sizes[0] / sizes[1], sizes[2] / sizes[3]));
    };
    fit();
    const observer = new ResizeObserver(fit);
    observer.observe(outer);
    observer.observe(inner);
    return () => observer.disconnect();
  }, []);

  return (
    <div ref={frame} style={{ width: '100%', height: '100%', overflow: 'hidden', display: 'flex', justifyContent: 'center', alignItems: 'flex-start' }}>
      <div ref={content} style={{ flex: 'none', transform: `scale(${scale})`, transformOrigin: 'top center' }}>
        {children}
      </div>
    </div>
  );
}
