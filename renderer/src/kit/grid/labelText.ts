import { isValidElement, type ReactNode } from 'react';
import type { GridColumn } from './gridModel';

/** A column's heading where only text can stand. A heading without words, such as an icon, goes by the column's key. */
export function labelText({ key, label }: GridColumn): string {
  return typeof label === 'string' ? label : wordsOf(label).trim() || key;
}

function wordsOf(node: ReactNode): string {
  if (typeof node === 'string' || typeof node === 'number') return String(node);
  if (Array.isArray(node)) return node.map(wordsOf).join('');
  return isValidElement<{ children?: ReactNode }>(node) ? wordsOf(node.props.children) : '';
}
