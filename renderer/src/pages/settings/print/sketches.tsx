import type { ReactNode } from 'react';
import { regularTheme, thermalTheme } from '#shared/printing/themes';

// The sketches show paper, so their colours are the same in the dark theme.
const PAPER = '#fff';
const TEXT = '#bbb';
const [WIDTH, HEIGHT] = [84, 64];

/** The head of an invoice: what the themes differ in is its title, bars, rules and frame. */
export function InvoiceSketch({ theme, colour }: { theme: string; colour: string }) {
  const { title, band, accent, border, grid, serif, double } = regularTheme(theme, colour);
  const heading = accent ? colour : '#242424';
  return (
    <Sheet>
      <rect x="4.5" y="4.5" width="75" height="66" fill="none" stroke={border} strokeWidth={grid ? 1.5 : 0.75} />
      {double && <rect x="2.5" y="2.5" width="79" height="70" fill="none" stroke={border} strokeWidth="0.75" />}
      <rect x="5" y="5" width="74" height="11" fill={band ? colour : PAPER} />
      <text
        x={WIDTH / 2}
        y="13"
        textAnchor="middle"
        fontSize="7"
        fontWeight="700"
        fontFamily={serif ? 'Georgia, serif' : 'sans-serif'}
        fill={band ? PAPER : heading}
      >
        {title}
      </text>
      <path d="M9 21h26M9 25h18" stroke={TEXT} strokeWidth="1.5" />
      <rect x="5" y="30" width="74" height="6" fill={band ? colour : accent ? `${colour}22` : '#f1f1f1'} />
      <path d="M5 30h74M5 36h74" stroke={border} strokeWidth="0.75" />
      <path d="M9 41h22M44 41h8M64 41h10M9 49h16M44 49h8M64 49h10M9 57h20M44 57h8M64 57h10" stroke={TEXT} />
      <path d="M5 45h74M5 53h74M5 61h74" stroke={grid ? border : '#eee'} strokeWidth="0.75" />
      {grid && <path d="M38 30v40M58 30v40" stroke={border} strokeWidth="0.75" />}
    </Sheet>
  );
}

const DASHES = { dashed: '4 2', dotted: '1 2', solid: undefined, double: undefined };

/** The head of a receipt: the themes differ in its bar, box and rules, and in where its first lines stand. */
export function ReceiptSketch({ theme }: { theme: number }) {
  const { div, band, center, grid } = thermalTheme(theme);
  const rules = div === 'double' ? [21, 23, 35, 37, 57, 59] : [22, 36, 58];
  return (
    <Sheet>
      {band && <rect x="16" y="0" width="52" height="4" />}
      {grid && <path d="M16.5 0v64M67.5 0v64M20 40h44v14h-44zM50 40v14" fill="none" stroke="#000" />}
      <path d={center ? 'M30 11h24M34 16h16' : 'M20 11h24M20 16h16'} stroke="#000" strokeWidth="2" />
      <path d="M20 29h18M52 29h12M22 47h22M53 47h9" stroke={TEXT} strokeWidth="1.5" />
      <path d={rules.map((y) => `M20 ${y}h44`).join('')} stroke="#000" strokeDasharray={DASHES[div]} />
    </Sheet>
  );
}

const Sheet = ({ children }: { children: ReactNode }) => (
  <svg aria-hidden width={WIDTH} height={HEIGHT} style={{ backgroundColor: PAPER }}>
    {children}
  </svg>
);
