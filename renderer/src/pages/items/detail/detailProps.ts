import { useState } from 'react';
import type { DocumentActions } from '#forms/storedDocuments';
import { useTicks, type Ticks } from '#kit';
import type { ItemDialogs } from '../useItemDialogs';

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
  open: ItemDialogs;
  documents: DocumentActions;
  list: DetailList;
  /** Leaves a phone's detail for the list. */
  onBack: () => void;
}
