import { makeStyles, tokens } from '@fluentui/react-components';
import { GridVisualizeButton, type GridContent } from '#kit';
import { GridPrintButton } from './GridPrintButton';

const useStyles = makeStyles({
  buttons: { display: 'flex', gap: tokens.spacingHorizontalXS },
});

/** The buttons with which a list on a card is drawn and printed. They look like those in the bar above a list. */
export function CardGridButtons(list: GridContent) {
  return (
    <div className={useStyles().buttons}>
      <GridVisualizeButton {...list} />
      <GridPrintButton {...list} size="small" />
    </div>
  );
}
