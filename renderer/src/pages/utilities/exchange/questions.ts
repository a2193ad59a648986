// What a list can mean in two ways. An answer rewrites the rows that it is about, so that each says one thing.
import { ABOUT_BILLS } from './aboutBills';
import { CALLED } from './aboutNames';
import { ABOUT_PARTIES } from './aboutParties';
import { ABOUT_PRODUCTS, PACKS } from './aboutProducts';
import { subjectOf } from './aboutRows';
import type { ListRow } from './domain';
import type { Answer, Answers, Asked, Question } from './question';
import type { Mapping } from './table';

const QUESTIONS: Readonly<Record<string, readonly Question[]>> = {
  products: ABOUT_PRODUCTS,
  parties: ABOUT_PARTIES,
  sales: ABOUT_BILLS,
  purchases: ABOUT_BILLS,
};

/** The answers that hold for the next list as well. */
export const lastingIn = (answers: Answers): Answers =>
  Object.fromEntries(Object.entries(answers).filter(([id]) => id.startsWith(CALLED) || id.startsWith(PACKS)));

/** Answers what the rows of a list say, and what had to be asked for that. Later questions see what earlier answers made. */
export function askAbout(
  list: string,
  listed: readonly ListRow[],
  mapping: Mapping,
  answers: Answers,
  headers: readonly string[],
): { rows: readonly ListRow[]; questions: readonly Asked[] } {
  let rows = listed;
  let open = rows.filter(({ leftOut }) => !leftOut);
  const questions: Asked[] = [];
  for (const question of QUESTIONS[list] ?? []) {
    const isOpen = (kind = CALLED): boolean => questions.some(({ id, answer }) => !answer && id.startsWith(kind));
    if (isOpen() || isOpen(question.after)) continue;
    const said = new Map<number, Given[]>();
    const doubts = question.doubts(open, mapping, list, answers, headers);
    for (const { about, rows: unclear, text, answers: choices, typed, usual } of doubts) {
      if (unclear.length === 0) continue;
      const id = about === undefined ? question.id : `${question.id}: ${about.toLowerCase()}`;
      const isAsked = !!typed || choices.length > 1;
      const { [id]: given = usual } = answers;
      const answer: Given | undefined = typed
        ? { id: given ?? '', cells: given ? typed(given) : undefined }
        : choices.find((one) => !isAsked || one.id === given);
      if (isAsked) questions.push({ id, about: unclear.map(subjectOf), text, answers: choices, answer: answer?.id });
      if (answer) for (const { number } of unclear) said.set(number, [...(said.get(number) ?? []), answer]);
    }
    const answered = rows.map((row) => (said.get(row.number) ?? []).reduce(withAnswer, row));
    const found = question.find?.(answered) ?? answered;
    // Where nothing changed, the next question needn't put a long list into bills anew.
    if (found.every((row, place) => row === rows[place])) continue;
    rows = found;
    open = rows.filter(({ leftOut }) => !leftOut);
  }
  return { rows, questions };
}

type Given = Omit<Answer, 'label'>;

function withAnswer(row: ListRow, answer: Given): ListRow {
  const { leftOut = row.leftOut, about = row.about } = answer;
  const cells = { ...row.cells, ...answer.cells?.(row) };
  const isSame = Object.keys(cells).every((key) => cells[key] === row.cells[key]);
  return isSame && leftOut === row.leftOut && about === row.about ? row : { ...row, leftOut, about, cells };
}
