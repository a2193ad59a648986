// The parts of a page of cards. They are not in the kit's index, which the checkout starts with.
import { Children, type ComponentProps, type ReactElement, type ReactNode } from 'react';
import { makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { CARD } from '../theme/card';

export type TileColor = 'brand' | 'blue' | 'green' | 'gold' | 'purple' | 'teal' | 'red';

const useStyles = makeStyles({
  panel: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingHorizontalM,
    boxSizing: 'border-box',
    minWidth: 0,
    padding: tokens.spacingHorizontalL,
    ...CARD,
    overflowWrap: 'anywhere',
    // A card ends where its switches do, without the room that Fluent UI leaves around them.
    '& .fui-Switch:has(> .fui-Switch__indicator:last-child)': {
      marginInlineEnd: `calc(-1 * ${tokens.spacingHorizontalS})`,
    },
  },
  stack: { display: 'flex', flexDirection: 'column', gap: tokens.spacingHorizontalM, minWidth: 0 },
  grid: { display: 'grid', gap: tokens.spacingHorizontalM },
  row: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalM, minWidth: 0 },
  wrapping: { flexWrap: 'wrap' },
  title: {
    margin: 0,
    ...typographyStyles.subtitle2,
  },
  pageTitle: { fontSize: tokens.fontSizeBase600, lineHeight: tokens.lineHeightBase600 },
  caption: {
    color: tokens.colorNeutralForeground3,
    ...typographyStyles.caption1,
    overflowWrap: 'anywhere',
  },
  texts: { flex: '1 1 0', minWidth: 0 },
  tile: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '42px',
    height: '42px',
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorNeutralBackground3,
    fontSize: tokens.fontSizeBase500,
  },
  brand: { backgroundColor: tokens.colorBrandBackground2, color: tokens.colorBrandForeground2 },
  blue: { backgroundColor: tokens.colorPaletteBlueBackground2, color: tokens.colorPaletteBlueForeground2 },
  green: { backgroundColor: tokens.colorPaletteGreenBackground2, color: tokens.colorPaletteGreenForeground2 },
  gold: { backgroundColor: tokens.colorPaletteGoldBackground2, color: tokens.colorPaletteGoldForeground2 },
  purple: { backgroundColor: tokens.colorPalettePurpleBackground2, color: tokens.colorPalettePurpleForeground2 },
  teal: { backgroundColor: tokens.colorPaletteTealBackground2, color: tokens.colorPaletteTealForeground2 },
  red: { backgroundColor: tokens.colorPaletteRedBackground2, color: tokens.colorPaletteRedForeground2 },
});

/** A column in the middle of a large screen, where a switch would else stand too far from its name. */
export const CARDS_PAGE = { width: '100%', maxWidth: '1300px', marginInline: 'auto' } as const;

interface Children {
  children: ReactNode;
}

/** A card whose contents are placed one below the other. */
export function Panel({ className, ...rest }: ComponentProps<'section'>) {
  return <section {...rest} className={mergeClasses(useStyles().panel, className)} />;
}

export function Stack({ className, ...rest }: ComponentProps<'div'>) {
  return <div {...rest} className={mergeClasses(useStyles().stack, className)} />;
}

export function Row({ className, wrap, ...rest }: ComponentProps<'div'> & { wrap?: boolean }) {
  const styles = useStyles();
  return <div {...rest} className={mergeClasses(styles.row, wrap && styles.wrapping, className)} />;
}

/**
 * As many columns of at least `least` pixels as fit, but no more than four, so that eight cards fill two lines. Four cards
 * stand two by two before one would stand alone.
 */
export function columnsFor(count: number, least: number): string {
  const gap = tokens.spacingHorizontalM;
  // Too large for three columns as soon as the four don't fit, and below zero while they do.
  const half = `min(50% - ${gap}, (${4 * least}px + 3 * ${gap} - 100%) * 1000)`;
  const width = `max(${least}px, ${count === 4 ? half : '20%'})`;
  return `repeat(auto-fit, minmax(min(${width}, 100%), 1fr))`;
}

export function Columns({ least, className, ...rest }: ComponentProps<'div'> & { least: number }) {
  const gridTemplateColumns = columnsFor(Children.count(rest.children), least);
  return <div {...rest} className={mergeClasses(useStyles().grid, className)} style={{ gridTemplateColumns }} />;
}

export function PageTitle({ children }: Children) {
  const styles = useStyles();
  return <h1 className={mergeClasses(styles.title, styles.pageTitle)}>{children}</h1>;
}

export function Title({ id, children }: Children & { id?: string }) {
  return (
    <h2 id={id} className={useStyles().title}>
      {children}
    </h2>
  );
}

export function Caption({ children }: Children) {
  return <div className={useStyles().caption}>{children}</div>;
}

export function IconTile({ icon, color }: { icon: ReactElement; color?: TileColor }) {
  const styles = useStyles();
  return <span className={mergeClasses(styles.tile, color && styles[color])}>{icon}</span>;
}

interface CardHeadProps {
  icon?: ReactElement;
  color?: TileColor;
  title: string;
  titleId?: string;
  text?: ReactNode;
  /** At the end of the line: a switch, or buttons. */
  children?: ReactNode;
}

export function CardHead({ icon, color, title, titleId, text, children }: CardHeadProps) {
  return (
    <Row>
      {icon && <IconTile icon={icon} color={color} />}
      <div className={useStyles().texts}>
        <Title id={titleId}>{title}</Title>
        {text && <Caption>{text}</Caption>}
      </div>
      {children}
    </Row>
  );
}
