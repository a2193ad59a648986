/*
 * Shows a square of the given size that holds either the logo picture or the initials worked out
 * from the name.
 */
import { makeStyles, tokens } from '@fluentui/react-components';
import { initialsOf } from './profile';

/**
 * Both forms share this class: the grid centres the initials, and "cover" crops a logo that isn't
 * square instead of stretching it.
 */
const useStyles = makeStyles({
  tile: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    borderRadius: tokens.borderRadiusXLarge,
    color: tokens.colorNeutralForegroundStaticInverted,
    fontSize: tokens.fontSizeBase600,
    fontWeight: tokens.fontWeightSemibold,
    objectFit: 'cover',
  },
});

interface LogoTileProps {
  logo: string | null;
  name: string;
  size: number;
  /** Behind the initials. */
  color: string;
}

/** The shop's logo, or without one its initials. */
export function LogoTile({ logo, name, size, color }: LogoTileProps) {
  const { tile } = useStyles();
  // An empty string counts as no logo too. A picture takes no background colour from the props.
  if (logo) return <img src={logo} alt="Logo" className={tile} width={size} height={size} />;
  return (
    <span className={tile} style={{ width: size, height: size, backgroundColor: color }}>
      {initialsOf(name)}
    </span>
  );
}
