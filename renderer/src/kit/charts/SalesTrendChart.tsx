/*
 * Draws a trend as an SVG line and area stretched over the box, with HTML labels and markers laid
 * on top in percent. traceTrend turns the values into sample heights, ticks and a value scale;
 * useTrendMotion turns the heights into paths and animates them through the refs it returns. The
 * pointer's position selects one point, which gets a guide line, a marker and a card. Without a
 * pointer the last point is marked and pulses.
 */
import { useId, useMemo, useState, type PointerEvent } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { ChartFrame } from './ChartFrame';
import type { ChartProps } from './chartModel';
import { HoverCard } from './HoverCard';
import { PAD_BOTTOM, PAD_TOP, VB_H, VB_W, acrossPct, labelledPoints, traceTrend } from './trendLine';
import { TRANSITION_MS, useTrendMotion } from './trendMotion';

interface SalesTrendChartProps<Key> extends ChartProps<Key> {
  formatDate: (key: Key) => string;
}

const BRAND = tokens.colorCompoundBrandBackground;

/**
 * Markers are HTML and not part of the drawing, because its uneven stretching would turn circles
 * into ovals. The strokes inside it are exempt from the stretching for the same reason. Labels and
 * markers ignore the pointer, so that the drawing beneath keeps getting its moves.
 */
const useStyles = makeStyles({
  drawing: {
    position: 'absolute',
    inset: 0,
    width: '100%',
    height: '100%',
    '& line, & path': { vectorEffect: 'non-scaling-stroke' },
  },
  label: {
    position: 'absolute',
    // In a low chart the strip under the baseline has no room for both the last point's marker and its date.
    bottom: `min(0px, ${(PAD_BOTTOM / VB_H) * 100}% - 25px)`,
    lineHeight: '16px',
    whiteSpace: 'nowrap',
    pointerEvents: 'none',
  },
  marker: {
    position: 'absolute',
    boxSizing: 'border-box',
    aspectRatio: '1',
    translate: '-50% -50%',
    border: `2.5px solid ${BRAND}`,
    borderRadius: tokens.borderRadiusCircular,
    backgroundColor: tokens.colorNeutralBackground1,
    pointerEvents: 'none',
    '@media (prefers-reduced-motion: reduce)': { transition: 'none' },
  },
  reading: { width: '13px', transition: 'inset 0.12s' },
  end: { width: '11px', transition: `inset ${TRANSITION_MS}ms` },
  pulse: {
    width: '13px',
    backgroundColor: 'transparent',
    opacity: 0,
    transition: `inset ${TRANSITION_MS}ms`,
    animationName: { from: { opacity: 0.55, scale: 1 }, to: { opacity: 0, scale: 2.4 } },
    animationDuration: '2.2s',
    animationIterationCount: 'infinite',
    '@media (prefers-reduced-motion: reduce)': { animationName: 'none' },
  },
});

/** Evenly spaced points as a line over a shaded area. The pointer reads out the point that it is nearest to. */
export function SalesTrendChart<Key>({
  data,
  formatValue,
  formatAxisValue = formatValue,
  formatDate,
  ariaLabel,
}: SalesTrendChartProps<Key>) {
  const styles = useStyles();
  // Names the gradient uniquely, so that several charts on a page don't fill their areas from each
  // other's.
  const shade = useId();
  // Each pointer move renders again. The memo reuses the samples and paths as long as the caller
  // passes the same data array; a new array on each render would trace everything again.
  const trend = useMemo(() => traceTrend(data.map(({ y }) => y)), [data]);
  const { ticks, valueToPixelY } = trend;
  const { line, area } = useTrendMotion(trend);
  // A fraction of the box and no index, so that it still names a point when the data changes under the pointer.
  const [pointer, setPointer] = useState<number>();
  // Measures against the whole drawing, side padding included, and clamps to 0 and 1. A box
  // without width is skipped, as dividing by it gives no usable fraction.
  const follow = ({ clientX, currentTarget }: PointerEvent): void => {
    const { left, width } = currentTarget.getBoundingClientRect();
    if (width > 0) setPointer(Math.min(1, Math.max(0, (clientX - left) / width)));
  };

  const last = data.length - 1;
  // No pointer counts as 1, the last point. With 31 points a fraction of 0.25 gives 7.5, which
  // rounds to point 8. With no data the index is -1 or zero, so nothing is marked and neither
  // marker nor card appears.
  const index = Math.round((pointer ?? 1) * last);
  const marked = data[index];
  const isReading = pointer !== undefined && marked !== undefined;
  const across = acrossPct(index, data.length);
  // Despite its name, valueToPixelY returns units of the drawing space, from 0 to 320. As a
  // percentage they fit the HTML layer too: the highest value above zero lies at 34 / 320, about
  // 10.6%, at any chart size.
  const downPct = (value: number): number => (valueToPixelY(value) / VB_H) * 100;
  const place = marked && { left: `${across}%`, top: `${downPct(marked.y)}%` };

  return (
    <ChartFrame
      ariaLabel={ariaLabel}
      ticks={ticks.map((tick) => ({ text: formatAxisValue(tick), top: `${downPct(tick)}%` }))}
    >
      <svg
        aria-hidden
        className={styles.drawing}
        viewBox={`0 0 ${VB_W} ${VB_H}`}
        preserveAspectRatio="none"
        onPointerMove={follow}
        onPointerLeave={() => setPointer(undefined)}
      >
        <linearGradient id={shade} x2={0} y2={1}>
          <stop stopColor={BRAND} stopOpacity={0.32} />
          <stop offset={1} stopColor={BRAND} stopOpacity={0} />
        </linearGradient>
        <g stroke={tokens.colorNeutralStroke2}>
          {ticks.map((tick) => (
            <line
              key={tick}
              x2={VB_W}
              y1={valueToPixelY(tick)}
              y2={valueToPixelY(tick)}
              strokeDasharray={tick === 0 ? undefined : '3 4'}
            />
          ))}
        </g>
        <path {...area} fill={`url(#${shade})`} />
        <path
          {...line}
          fill="none"
          stroke={BRAND}
          strokeWidth={2.5}
          strokeLinecap="round"
          strokeLinejoin="round"
          data-chart="line"
        />
        {isReading && (
          <line
            x1={`${across}%`}
            x2={`${across}%`}
            y1={PAD_TOP}
            y2={VB_H - PAD_BOTTOM}
            stroke="currentColor"
            strokeDasharray="3 3"
          />
        )}
      </svg>
      {labelledPoints(data.length).map((labelled) => {
        const point = data[labelled];
        // The outer labels begin and end at their points, which keeps them inside the box.
        const shift = labelled === 0 ? 0 : labelled === last ? -100 : -50;
        // A single point is both first and last. The test for 0 comes first, so its label starts
        // at the point and runs to the right.
        const style = { left: `${acrossPct(labelled, data.length)}%`, translate: `${shift}%` };
        return (
          <span key={labelled} className={styles.label} style={style} data-chart="label">
            {point && formatDate(point.x)}
          </span>
        );
      })}
      {place && !isReading && <span className={mergeClasses(styles.marker, styles.pulse)} style={place} />}
      {/* A new key makes a new marker. The old one would glide across the chart from where the pointer was. */}
      {place && (
        <span
          key={isReading ? 'reading' : 'end'}
          className={mergeClasses(styles.marker, isReading ? styles.reading : styles.end)}
          style={place}
        />
      )}
      {isReading && (
        <HoverCard
          label={formatDate(marked.x)}
          value={formatValue(marked.y)}
          color={BRAND}
          across={across}
          down={downPct(marked.y)}
          lift={16}
        />
      )}
    </ChartFrame>
  );
}
