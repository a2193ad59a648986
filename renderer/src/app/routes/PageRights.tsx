import { useContext, useEffect, useState, type ReactNode } from 'react';
import type { Rights } from '#data/rights/rights';
import { SignedInUserContext, usePermissions } from '#data/rights/usePermissions';
import { whenNoSaleIsOpen } from '#services/updates/activeSale';

interface PageRightsProps {
  page: string;
  children: (rights: Rights) => ReactNode;
}

/** The rights that hold on a page. When the user's role changes while a sale is open there, that is completed first. */
export function PageRights({ page, children }: PageRightsProps) {
  const user = useContext(SignedInUserContext);
  const [held, setHeld] = useState({ page, user });
  useEffect(() => whenNoSaleIsOpen(() => setHeld({ page, user })), [page, user]);
  return (
    <SignedInUserContext value={held.page === page ? held.user : user}>
      <WithRights>{children}</WithRights>
    </SignedInUserContext>
  );
}

const WithRights = ({ children }: Pick<PageRightsProps, 'children'>) => children(usePermissions());
