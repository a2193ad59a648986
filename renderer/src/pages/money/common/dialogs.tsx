/*
 * Turns a form's data or a printable document into a function that draws its dialog in a given
 * frame.
 */
import { ActionDialog, type DrawDialog } from '#kit';
import { PrintDialog, type GenericDoc } from '#services/printing';
import type { MoneyForm } from './forms';

export const formDialog =
  (form: MoneyForm): DrawDialog =>
  (frame) => <ActionDialog {...form} {...frame} />;

export const printDialog =
  (doc: GenericDoc | undefined): DrawDialog =>
  (frame) => <PrintDialog {...frame} doc={doc} />;
