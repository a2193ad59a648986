/** Stands beside a figure that another window has changed since the form opened, before the user's own replaces it. */
export const overtaken = (now: string): string =>
  `${now ? `Changed to ${now}` : 'Removed'} meanwhile. Save again to keep yours`;

/** Whether an edit puts another figure in the place of one that changed after its form had opened on `before`. */
export const isOvertaken = <Figure>(edited: Figure | undefined, before: Figure, now: Figure): boolean =>
  edited !== undefined && now !== before && edited !== now;
