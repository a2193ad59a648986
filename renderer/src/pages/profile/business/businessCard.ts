import { DEFAULT_NAME, THEME_COLORS, initialsOf, type Contact } from './profile';

export interface BusinessCard extends Contact {
  color: string;
  /** An address that the page can show. */
  logo: string | null;
}

type Context = CanvasRenderingContext2D;

const WIDTH = 1050;
const HEIGHT = 600;
const DISC = { x: 130, y: 105, radius: 70 };
const WHITE = '#ffffff';

/** The shop's card as a PNG picture; null where the browser can't draw one. */
export async function renderBusinessCard(card: BusinessCard): Promise<Blob | null> {
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT });
  const context = canvas.getContext('2d');
  if (!context) return null;
  const color = card.color || THEME_COLORS.blue;
  // The card is drawn from left to right, even when the screens are in a right-to-left language.
  context.direction = 'ltr';

  context.fillStyle = WHITE;
  context.fillRect(0, 0, WIDTH, HEIGHT);
  context.fillStyle = color;
  context.fillRect(0, 0, WIDTH, 210);
  drawDisc(context, card.logo ? await loadImage(card.logo) : null, card.name);
  drawName(context, card.name || DEFAULT_NAME);
  drawDetails(context, card, color);
  context.fillStyle = color;
  context.fillRect(0, HEIGHT - 12, WIDTH, 12);
  return new Promise((done) => canvas.toBlob(done, 'image/png'));
}

function drawDisc(context: Context, logo: HTMLImageElement | null, name: string): void {
  const { x, y, radius } = DISC;
  context.save();
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fillStyle = 'rgba(255,255,255,0.22)';
  context.fill();
  if (logo) {
    const scale = (2 * radius) / Math.min(logo.naturalWidth, logo.naturalHeight);
    const [width, height] = [logo.naturalWidth * scale, logo.naturalHeight * scale];
    context.clip();
    context.drawImage(logo, x - width / 2, y - height / 2, width, height);
  } else {
    setPen(context, WHITE, 700, 54);
    context.textAlign = 'center';
    context.textBaseline = 'middle';
    context.fillText(initialsOf(name), x, y + 3);
  }
  context.restore();
}

function drawName(context: Context, name: string): void {
  setPen(context, WHITE, 700, 48);
  const lines = wrapLines(context, name, 750).slice(0, 2);
  lines.forEach((line, index) => context.fillText(line, 240, 105 + 54 * index - 20 * (lines.length - 1)));
  setPen(context, 'rgba(255,255,255,0.85)', 400, 24);
  context.fillText('Business Card', 240, lines.length > 1 ? 175 : 157);
}

function drawDetails(context: Context, { address, phone, email }: Contact, color: string): void {
  let y = 285;
  for (const [label, value] of Object.entries({ ADDRESS: address, PHONE: phone, EMAIL: email })) {
    if (!value) continue;
    setPen(context, color, 600, 22);
    context.fillText(label, 60, y);
    setPen(context, '#1f2937', 400, 30);
    const lines = wrapLines(context, value, 930).slice(0, 2);
    for (const [index, line] of lines.entries()) context.fillText(line, 60, y + 40 + 36 * index);
    y += 40 + 36 * lines.length + 24;
  }
}

function setPen(context: Context, color: string, weight: number, size: number): void {
  context.fillStyle = color;
  context.font = `${weight} ${size}px Segoe UI, Arial, sans-serif`;
}

/** Breaks a text between words, measured in the context's font. A word that is too wide has a line to itself. */
export function wrapLines(
  context: { measureText(text: string): { width: number } },
  text: string,
  maxWidth: number,
): string[] {
  const lines: string[] = [];
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const last = lines.at(-1);
    const longer = `${last} ${word}`;
    if (last === undefined || context.measureText(longer).width > maxWidth) lines.push(word);
    else lines[lines.length - 1] = longer;
  }
  return lines;
}

function loadImage(address: string): Promise<HTMLImageElement | null> {
  const image = new Image();
  // A picture that another site doesn't share fails to load. Drawn without this check, it would keep the browser from
  // saving the card.
  image.crossOrigin = 'anonymous';
  image.src = address;
  return image.decode().then(
    () => image,
    () => null,
  );
}
