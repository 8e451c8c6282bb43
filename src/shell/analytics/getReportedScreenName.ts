/** Slugs and invitation tokens are private, so these screens are reported by route. */
const privatePages = [
  ['/book/', '/book/[slug]'],
  ['/invite/', '/invite/[token]'],
  ['/invites/', '/invites/[token]'],
  ['/settings/', '/settings'],
] as const

export const getReportedScreenName = (path: string): string =>
  privatePages.find(([prefix]) => path.startsWith(prefix))?.[1] ?? (path || '/')
