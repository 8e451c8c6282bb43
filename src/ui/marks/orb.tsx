import {RadialGradient, Stop} from 'react-native-svg'

const round = (value: number) => Math.round(value * 1000) / 1000

/** Returns the SVG path of an ellipse whose long axis is rotated clockwise by `degrees`. */
export function ovalPath(cx: number, cy: number, long: number, short: number, degrees: number) {
  const angle = (degrees * Math.PI) / 180
  const dx = long * Math.cos(angle)
  const dy = long * Math.sin(angle)
  const half = (x: number, y: number) => `A ${long} ${short} ${degrees} 0 1 ${round(x)} ${round(y)}`
  return `M ${round(cx - dx)} ${round(cy - dy)} ${half(cx + dx, cy + dy)} ${half(cx - dx, cy - dy)} Z`
}

/** Gradient colors from the dark center of a shape to its amber edge. */
export type RimColors = readonly [middle: string, brown: string, amber: string, rim: string]

export const RIM_COLORS = {
  first: ['#111318', '#2A211B', '#8A5B2D', '#B87535'],
  second: ['#111318', '#3A2A20', '#9B6430', '#C8843E'],
  third: ['#111318', '#33261E', '#704A2A', '#9B6430'],
} satisfies Record<string, RimColors>

/** Returns the transform that turns a unit circle into the gradient's ellipse. */
export const rimTransform = (cx: number, cy: number, degrees: number, rx: number, ry: number) =>
  `translate(${cx} ${cy}) rotate(${degrees}) scale(${rx} ${ry})`

interface RimGradientProps {
  id: string
  transform: string
  colors: RimColors
}

export const RimGradient = ({id, transform, colors}: RimGradientProps) => (
  <RadialGradient
    id={id}
    cx={0}
    cy={0}
    r={1}
    gradientUnits="userSpaceOnUse"
    gradientTransform={transform}
  >
    <Stop offset={0.4} stopColor={colors[0]} />
    <Stop offset={0.7} stopColor={colors[1]} />
    <Stop offset={0.9} stopColor={colors[2]} />
    <Stop offset={1} stopColor={colors[3]} />
  </RadialGradient>
)

/** Shapes of the orb in a 64 × 61 view box: two crossing ellipses below a circle. */
export const ORB = {
  first: ovalPath(32.0167, 30.6891, 36.2, 24.3, -40),
  second: ovalPath(32.0033, 30.5973, 36.2, 24.3, 40),
  disc: {cx: 32, cy: 30, r: 30},
}
