/** In a wide window a sheet is as broad as the column that it covers. */
export const SHEET_MAX_WIDTH = 760
