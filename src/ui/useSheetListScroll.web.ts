/**
 * A browser scrolls a list inside the sheet without the package's help, which would have every row's
 * style worked out anew with each step.
 */
export const useSheetListScroll = () => undefined
