/** Returns a badge's text; undefined when there is nothing to count. */
export const formatBadgeCount = (count: unknown) =>
  typeof count !== 'number' || !(count > 0) ? undefined : count > 99 ? '99+' : String(count)
