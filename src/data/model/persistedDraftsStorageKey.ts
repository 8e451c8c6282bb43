/** Storage key of the persisted form drafts. They are deleted with the account's data. */
export const persistedDraftsStorageKey = (userId: string) => `tandeo.unsaved-work.${userId}`
