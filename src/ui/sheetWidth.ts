/** In a wide window a sheet is as broad as the column that it covers. */
export const SHEET_MAX_WIDTH = 760

/** On a phone that lies on its side a camera and the system's buttons stand beside it. */
export const horizontalInsetPadding = ({left, right}: {left: number; right: number}) => ({
  paddingLeft: left,
  paddingRight: right,
})
