import { useLayoutEffect, useRef, useState } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';
import { PAGE_MARGIN_MM, pixelsOf, type Paper } from '#shared/printing/pageSizes';

const useStyles = makeStyles({
  box: {
    boxSizing: 'border-box',
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'center',
    height: 'clamp(220px, 55vh, 780px)',
    padding: tokens.spacingHorizontalL,
    overflow: 'hidden',
    borderRadius: tokens.borderRadiusMedium,
    backgroundColor: tokens.colorNeutralBackground3,
  },
  sheet: { flex: 'none', overflow: 'hidden', backgroundColor: '#fff', boxShadow: tokens.shadow4 },
  // In a dark page a frame without a colour scheme of its own would get a dark canvas.
  frame: { display: 'block', border: 'none', pointerEvents: 'none', colorScheme: 'light' },
});

/** The first sheet of a report, as large as its box allows. The page's scripts don't run. */
export function SheetPreview({ html, paper }: { html: string; paper: Paper }) {
  const styles = useStyles();
  const box = useRef<HTMLDivElement>(null);
  const [room, setRoom] = useState<Size>({ width: 360, height: 420 });

  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => entry && setRoom(entry.contentRect));
    if (box.current) observer.observe(box.current);
    return () => observer.disconnect();
  }, []);

  const { sheet, frame, scale } = fitSheet(paper, room);
  return (
    <div ref={box} className={styles.box}>
      <div className={styles.sheet} style={sheet} dir="ltr">
        <iframe
          title="Print preview"
          className={styles.frame}
          style={{ ...frame, transform: `scale(${scale})`, transformOrigin: '0 0' }}
          sandbox="allow-same-origin"
          scrolling="no"
          tabIndex={-1}
          srcDoc={html}
          onLoad={({ currentTarget: { contentDocument: page } }) => page && void endAtFirstSheet(page, paper)}
        />
      </div>
    </div>
  );
}

interface Size {
  width: number;
  height: number;
}

/** The sheet in `room`, and the frame that lays the page out at its true size to be scaled down to that sheet. */
export function fitSheet({ widthMm, heightMm }: Paper, room: Size): { sheet: Size; frame: Size; scale: number } {
  const width = Math.max(1, Math.min(room.width, (Math.max(1, room.height) * widthMm) / heightMm));
  const height = Math.round((width * heightMm) / widthMm);
  const pageWidth = Math.round(pixelsOf(widthMm));
  const scale = width / pageWidth;
  return { sheet: { width, height }, frame: { width: pageWidth, height: Math.ceil(height / scale) }, scale };
}

/** A screen breaks no pages, so the rows of later sheets are collapsed. They still count for the columns' widths. */
async function endAtFirstSheet(page: Document, { heightMm }: Paper): Promise<void> {
  await page.fonts.ready;
  const end = pixelsOf(heightMm - PAGE_MARGIN_MM.bottom) - (page.querySelector('tfoot')?.offsetHeight ?? 0);
  const rows = [...page.querySelectorAll<HTMLElement>('tbody tr')];
  const later = rows.slice(1).filter((row) => row.getBoundingClientRect().bottom > end);
  for (const row of later) row.style.visibility = 'collapse';
}
