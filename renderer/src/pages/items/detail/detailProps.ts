import { useState } from 'react';
import type { DocumentActions } from '#forms/storedDocuments';
import { useTicks, type ShowDialog, type Ticks } from '#kit';

/** The search and the ticked rows of a detail's list. They are kept while other records are selected. */
export interface DetailList {
  search: string;
  setSearch: (search: string) => void;
  ticks: Ticks;
}

export function useDetailList(): DetailList {
  const [search, setSearch] = useState('');
  return { search, setSearch, ticks: useTicks() };
}

export interface DetailProps {
  show: ShowDialog;
  documents: DocumentActions;
  list: DetailList;
  /** Leaves a phone's detail for the list. */
  onBack: () => void;
}
