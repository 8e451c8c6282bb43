/** Maximum width of a sheet: that of the content column in a wide window. */
export const SHEET_MAX_WIDTH = 760

/** Padding for the camera and the system's buttons, which are at the sides of a phone in landscape. */
export const horizontalInsetPadding = ({left, right}: {left: number; right: number}) => ({
  paddingLeft: left,
  paddingRight: right,
})
