import type { Navigate } from '#data/navigation/nav';

/** The page that the main window opens on. */
export function Home(_props: { onNavigate: Navigate }) {
  return null;
}
