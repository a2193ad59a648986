import { useFluent } from '@fluentui/react-components';
import { ChevronLeftRegular, ChevronRightRegular } from '@fluentui/react-icons';

/** The arrow of a back button: it points to where reading starts. */
export function BackChevron() {
  return useFluent().dir === 'rtl' ? <ChevronRightRegular /> : <ChevronLeftRegular />;
}

/** Points onward, whichever way the language is read. */
export function Chevron() {
  return useFluent().dir === 'rtl' ? <ChevronLeftRegular /> : <ChevronRightRegular />;
}
