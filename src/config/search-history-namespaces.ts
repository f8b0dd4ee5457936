/** Each place that searches has a history of its own. */
export const SearchHistoryNamespaces = { LIBRARY: 'LIBRARY', COURSE: 'COURSE' } as const;
