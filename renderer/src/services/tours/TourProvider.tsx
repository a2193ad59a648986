import type { ReactNode } from 'react';

interface TourProviderProps {
  /** The page on the screen. */
  activeKey: string;
  /** Holds tours back that would begin by themselves. */
  readyToLaunch?: boolean;
  children: ReactNode;
}

/** Plays the guided tours of the pages in it. */
export const TourProvider = ({ children }: TourProviderProps) => children;
