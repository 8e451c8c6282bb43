/** Where the device keeps what was typed into a form and not saved. It goes when the account's data go. */
export const persistedDraftsStorageKey = (userId: string) => `tandeo.unsaved-work.${userId}`
