import { makeStyles } from '@fluentui/react-components';

const useStyles = makeStyles({
  choice: { minHeight: '1lh', overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
});

/**
 * What the button of a `Dropdown` reads. Left to itself, a long choice takes several lines, and in a page from right to
 * left "38 × 25 mm" begins with its unit.
 */
export function ShownChoice({ children }: { children: string | undefined }) {
  return <bdi className={useStyles().choice}>{children}</bdi>;
}
