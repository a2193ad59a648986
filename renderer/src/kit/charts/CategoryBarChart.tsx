/*
 * Draws one bar per data point in a plot that scrolls sideways once there are too many bars to
 * share its width. The measured size and scroll offset decide the slot width and the range of
 * points to draw; the content box keeps the width of the whole list, so the scroll bar stays right
 * while few bars exist. Bars, grid lines and axis labels all scale by the largest magnitude, so a
 * negative value rises like a positive one and differs by colour. The hovered index refers to the
 * whole data, and places a card outside the scrolling box.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';
import { ONE_LINE } from '../theme/oneLine';
import { barHeightPct, maxMagnitudeOf, pctForValue, slotsInView, type PlotView } from './bars';
import { ChartFrame } from './ChartFrame';
import { buildTicks, type ChartProps } from './chartModel';
import { HoverCard } from './HoverCard';

interface CategoryBarChartProps extends ChartProps {
  /** The text under a bar. Whoever points at it gets the whole label. */
  formatLabel: (label: string) => string;
}

/**
 * The styles and the plotHeight sum both use these three heights. They have to agree, or the axis
 * labels and the hover card drift away from the grid lines and bars.
 */
const PAD_TOP = 14;
const PAD_BOTTOM = 6;
const XAXIS_HEIGHT = 18;
const MAX_BAR_PX = 24;

const useStyles = makeStyles({
  scroller: { position: 'absolute', inset: 0, overflowY: 'hidden' },
  content: { position: 'relative', height: '100%' },
  drawn: { position: 'absolute', top: `${PAD_TOP}px`, bottom: 0, display: 'flex', flexDirection: 'column' },
  bars: { flex: '1 1 0', width: '100%', minHeight: 0 },
  bar: {
    transition: 'transform 0.3s cubic-bezier(.3,.6,.3,1)',
    '@media (prefers-reduced-motion: reduce)': { transition: 'none' },
  },
  labels: { display: 'flex', height: `${XAXIS_HEIGHT}px`, marginTop: `${PAD_BOTTOM}px` },
  label: {
    flex: '1 1 0',
    minWidth: 0,
    paddingInline: tokens.spacingHorizontalXXS,
    ...ONE_LINE,
    lineHeight: `${XAXIS_HEIGHT}px`,
    textAlign: 'center',
  },
  overlay: { position: 'absolute', insetInline: 0, top: `${PAD_TOP}px`, pointerEvents: 'none' },
});

/** A bar for each point. Of many bars only those in view are drawn. */
export function CategoryBarChart({
  data,
  formatValue,
  formatAxisValue = formatValue,
  formatLabel,
  ariaLabel,
}: CategoryBarChartProps) {
  const styles = useStyles();
  const { scroller, view } = usePlotView();
  // Until this turns true the bars are pushed fully below the plot, which gives the CSS transition
  // a position to rise from.
  const grown = useIsPastFirstFrame();
  const [hovered, setHovered] = useState<number>();
  // A single negative value switches all bars to the red and green colours. For 50 and -200 the
  // max is 200, so the bars reach 25% and 100%.
  const { max, signed } = useMemo(
    () => ({ max: maxMagnitudeOf(data.map(({ y }) => y)), signed: data.some(({ y }) => y < 0) }),
    [data],
  );

  const { dense, slot, first, end } = slotsInView(data.length, view);
  const shown = data.slice(first, end);
  // A bar is centred in its slot and never wider than it: a 50px slot holds a 24px bar, a 20px
  // slot is filled.
  const barWidth = Math.min(slot, MAX_BAR_PX);
  // With a view 200px high, 162px remain for the bars. The clamp matters before the first
  // measurement, when the height is 0 and the sum is negative.
  const plotHeight = Math.max(0, view.height - PAD_TOP - PAD_BOTTOM - XAXIS_HEIGHT);
  // The share of the plot above each tick: a max of 200 gives 0, 0.5 and 1. If all values are
  // zero, the only tick is 0, and dividing by 1 puts it on the bottom edge.
  const levels = buildTicks(max).map((tick) => ({ tick, down: 1 - tick / (max || 1) }));
  const ticks = levels.map(({ tick, down }) => ({
    text: formatAxisValue(tick),
    top: `${PAD_TOP + plotHeight * down}px`,
  }));
  // The data can shrink while an index is still hovered; the lookup then gives undefined and the
  // card goes away. The card doesn't scroll with the bars, so the scroll offset is subtracted: bar
  // 12 with 96px slots, scrolled 960px in a 500px view, lies at (1200 - 960) / 500, or 48%.
  const pointed = hovered === undefined ? undefined : data[hovered];

  return (
    <ChartFrame ariaLabel={ariaLabel} ticks={ticks}>
      <div
        ref={scroller}
        className={styles.scroller}
        style={{ overflowX: dense ? 'auto' : 'hidden' }}
        tabIndex={dense ? 0 : undefined}
        data-chart="scroller"
      >
        <div className={styles.content} style={{ width: data.length * slot }}>
          <div className={styles.drawn} style={{ left: first * slot, width: shown.length * slot }}>
            <svg aria-hidden className={styles.bars}>
              <g stroke={tokens.colorNeutralStroke2} shapeRendering="crispEdges">
                {levels.map(({ tick, down }) => (
                  <line
                    key={tick}
                    x2="100%"
                    y1={`${down * 100}%`}
                    y2={`${down * 100}%`}
                    // The outer lines would lie half outside the drawing, which cuts them off.
                    transform={`translate(0 ${0.5 - down})`}
                    strokeDasharray={tick === 0 ? undefined : '3 4'}
                  />
                ))}
              </g>
              {shown.map(({ y }, place) => {
                // Positions use the place among the drawn bars, since their box is already shifted
                // by the slots before it. Keys and hovering use the index in the data, so a bar
                // keeps its element while the drawn range moves.
                const index = first + place;
                // The transparent rectangle makes the whole slot react, even above a low bar.
                // Leaving clears the hover only if it is still this bar's, so it can't undo the
                // entry into another one.
                return (
                  <g
                    key={index}
                    onPointerEnter={() => setHovered(index)}
                    onPointerLeave={() => setHovered((current) => (current === index ? undefined : current))}
                  >
                    <rect x={place * slot} width={slot} height="100%" fill="transparent" />
                    {/* Taller than the plot and pushed down, so that only its top corners show round. */}
                    <rect
                      className={styles.bar}
                      x={(place + 0.5) * slot - barWidth / 2}
                      width={barWidth}
                      height="110%"
                      rx={4}
                      fill={colorOf(y, signed)}
                      opacity={index === hovered ? 0.82 : 1}
                      style={{ transform: `translateY(${100 - (grown ? barHeightPct(y, max) : 0)}%)` }}
                      data-chart="bar"
                    />
                  </g>
                );
              })}
            </svg>
            <div className={styles.labels}>
              {shown.map(({ x }, place) => (
                <span key={first + place} dir="auto" className={styles.label} data-chart="label">
                  {formatLabel(x)}
                </span>
              ))}
            </div>
          </div>
        </div>
      </div>
      {hovered !== undefined && pointed && (
        <div className={styles.overlay} style={{ height: plotHeight }}>
          <HoverCard
            label={pointed.x}
            value={formatValue(pointed.y)}
            color={colorOf(pointed.y, signed)}
            across={(((hovered + 0.5) * slot - view.scrolled) / view.width) * 100}
            down={max > 0 ? pctForValue(Math.abs(pointed.y), max) : 100}
            lift={14}
          />
        </div>
      )}
    </ChartFrame>
  );
}

function colorOf(value: number, signed: boolean): string {
  if (!signed) return tokens.colorCompoundBrandBackground;
  return value < 0 ? tokens.colorPaletteRedBackground3 : tokens.colorPaletteGreenForeground3;
}

/** The box that the plot scrolls in, with its size inside the scroll bar and how far it is scrolled. */
function usePlotView() {
  const scroller = useRef<HTMLDivElement>(null);
  const [view, setView] = useState<PlotView & { height: number }>({ width: 0, height: 0, scrolled: 0 });
  // Runs once, which is enough because the scroller is rendered on every path and keeps its
  // element.
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return undefined;
    const measure = (): void =>
      setView({ width: element.clientWidth, height: element.clientHeight, scrolled: element.scrollLeft });
    // Measured before the first paint; otherwise the chart would show for a moment with a width of
    // 0.
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    element.addEventListener('scroll', measure);
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', measure);
    };
  }, []);
  return { scroller, view };
}

function useIsPastFirstFrame(): boolean {
  const [past, setPast] = useState(false);
  useEffect(() => {
    // Cancelled on unmount, so that no state is set afterwards.
    const frame = requestAnimationFrame(() => setPast(true));
    return () => cancelAnimationFrame(frame);
  }, []);
  return past;
}
