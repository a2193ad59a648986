import { useLayoutEffect, useMemo, useRef } from 'react';
import { buildAreaD, buildLineD, resample, type TrendLine } from './trendLine';

export const TRANSITION_MS = 650;
const ENTRANCE_MS = 900;

/**
 * The line and the area of a trend, for their two elements. They rise when they first show, and glide to each new shape
 * from where they are. On the way only the paths are written, and nothing else of the chart is drawn again.
 */
export function useTrendMotion({ heights, baseline }: TrendLine) {
  const line = useRef<SVGPathElement>(null);
  const area = useRef<SVGPathElement>(null);
  const drawn = useRef<readonly number[]>(undefined);
  const [lineD, areaD] = useMemo(() => [buildLineD(heights), buildAreaD(heights, baseline)], [heights, baseline]);

  // Runs before the page is painted. Otherwise the new shape would flash up before the animation towards it starts.
  useLayoutEffect(() => {
    const last = drawn.current;
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
      drawn.current = heights;
      return undefined;
    }
    const from = last ? resample(last, heights.length) : heights.map(() => baseline);
    const duration = last ? TRANSITION_MS : ENTRANCE_MS;
    const start = performance.now();
    let frame = 0;
    const draw = (now: number): void => {
      const done = Math.min(1, Math.max(0, (now - start) / duration));
      const eased = easeInOutCubic(done);
      const current = heights.map((height, index) => lerp(from[index] ?? height, height, eased));
      drawn.current = current;
      line.current?.setAttribute('d', buildLineD(current));
      area.current?.setAttribute('d', buildAreaD(current, baseline));
      if (done < 1) frame = requestAnimationFrame(draw);
    };
    draw(start);
    return () => cancelAnimationFrame(frame);
    // eslint-disable-next-line react-hooks/exhaustive-deps -- The area's path tells whether the values have changed.
  }, [areaD]);

  return { line: { ref: line, d: lineD }, area: { ref: area, d: areaD } };
}

const easeInOutCubic = (t: number): number => (t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2);

/** Exact at both ends. */
const lerp = (from: number, to: number, t: number): number => from * (1 - t) + to * t;
