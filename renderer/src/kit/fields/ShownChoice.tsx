import { makeStyles } from '@fluentui/react-components';
import { ONE_LINE } from '../theme/oneLine';

const useStyles = makeStyles({
  choice: { minHeight: '1lh', ...ONE_LINE },
});

/**
 * The text on the button of a `Dropdown`. Plain text would wrap over several lines when it is long, and in a page from
 * right to left "38 × 25 mm" would begin with its unit.
 */
export function ShownChoice({ children }: { children: string | undefined }) {
  return <bdi className={useStyles().choice}>{children}</bdi>;
}
