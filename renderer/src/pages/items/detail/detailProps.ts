import { useState } from 'react';
import type { DocumentActions } from '#forms/storedDocuments';
import type { RowId } from '#kit';
import type { ItemDialogs } from '../useItemDialogs';

/** The search and the ticked rows of a detail's list. They are kept while other records are selected. */
export interface DetailList {
  search: string;
  setSearch: (search: string) => void;
  ticked: ReadonlySet<RowId>;
  setTicked: (ticked: ReadonlySet<RowId>) => void;
}

export function useDetailList(): DetailList {
  const [search, setSearch] = useState('');
  const [ticked, setTicked] = useState<ReadonlySet<RowId>>(new Set());
  return { search, setSearch, ticked, setTicked };
}

export interface DetailProps {
  open: ItemDialogs;
  documents: DocumentActions;
  list: DetailList;
  /** Leaves a phone's detail for the list. */
  onBack: () => void;
}
