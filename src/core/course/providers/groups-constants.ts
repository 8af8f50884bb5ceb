/** How an activity uses the groups of its course. */
export const GroupMode = { none: 0, separate: 1, visible: 2 } as const;
