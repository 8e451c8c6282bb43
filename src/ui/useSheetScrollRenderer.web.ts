/**
 * Not needed in browsers. There the package's scroll component would recalculate the style of every row at
 * each scroll event.
 */
export const useSheetScrollRenderer = () => undefined
