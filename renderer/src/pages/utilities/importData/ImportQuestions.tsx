/*
 * Draws one field for each question and picks its control by the number of answers: none means a
 * typed figure, up to four are radio buttons, and more go into a choice box. It holds no answers
 * itself; each choice goes up through the callback with the question's id and comes back in the
 * questions.
 */
import { Field, Radio, RadioGroup, makeStyles } from '@fluentui/react-components';
import { formatNum } from '#data/books';
import { ChoiceBox, StoredFigure } from '#kit';
import type { Asked } from '../exchange/question';

const MOST_BESIDE_EACH_OTHER = 4;

const useStyles = makeStyles({ answers: { flexWrap: 'wrap' } });

const MOST_NAMES = 8;

/**
 * Names are made distinct and blanks dropped before the cut, so nine different names show the
 * first eight and ", …". The row count in the hint is taken before that, and can be larger than
 * the number of names.
 */
function namesIn(rows: readonly string[]): string {
  const names = [...new Set(rows)].filter(Boolean);
  return names.slice(0, MOST_NAMES).join(', ') + (names.length > MOST_NAMES ? ', …' : '');
}

interface ImportQuestionsProps {
  questions: readonly Asked[];
  onAnswer: (question: string, answer: string) => void;
}

/** What a list can mean in two ways, with its own values. */
export function ImportQuestions({ questions, onAnswer }: ImportQuestionsProps) {
  const styles = useStyles();
  // An unanswered question passes '' to its control, which keeps it controlled from the first
  // render, and shows a warning until an answer arrives.
  return questions.map(({ id, about, text, answers, answer }) => (
    <Field
      key={id}
      label={`${text} …`}
      hint={about.length > 1 ? `Your answer counts for ${formatNum(about.length)} rows: ${namesIn(about)}` : undefined}
      validationState={answer === undefined ? 'warning' : 'none'}
      validationMessage={answer === undefined ? 'Choose what the list means' : undefined}
    >
      {answers.length === 0 ? (
        <StoredFigure stored={answer ?? ''} placeholder="" onStore={(figure) => onAnswer(id, figure)} />
      ) : answers.length > MOST_BESIDE_EACH_OTHER ? (
        <ChoiceBox
          choices={answers.map((one) => ({ value: one.id, label: one.label }))}
          value={answer ?? ''}
          onChange={(chosen) => onAnswer(id, chosen)}
        />
      ) : (
        <RadioGroup
          layout="horizontal"
          className={styles.answers}
          value={answer ?? ''}
          onChange={(_, { value }) => onAnswer(id, value)}
        >
          {answers.map((one) => (
            <Radio key={one.id} value={one.id} label={one.label} />
          ))}
        </RadioGroup>
      )}
    </Field>
  ));
}
