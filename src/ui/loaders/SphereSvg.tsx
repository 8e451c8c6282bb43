import {useId} from 'react'
import Svg, {Circle, Defs, Path, Pattern} from 'react-native-svg'
import {type RimColors, RimGradient} from '../marks/orb'

interface SphereSvgProps {
  circle?: boolean
  gradientId: string
  gradientTransform: string
  colors: RimColors
  path?: string
}

/** One layer of the orb: a shape with an amber edge and a fine texture. */
export function SphereSvg({circle = false, path, colors, ...gradient}: SphereSvgProps) {
  // SVG IDs are shared by the whole page in browsers, and a gradient defined in a hidden tab isn't painted,
  // so IDs are unique.
  const gradientId = `${gradient.gradientId}${useId()}`
  const textureId = `${gradientId}Texture`
  const shape = (fill: string) =>
    circle ? (
      <Circle cx={232.955} cy={237.658} r={167.279} fill={`url(#${fill})`} />
    ) : (
      <Path d={path} fill={`url(#${fill})`} />
    )
  return (
    <Svg width="100%" height="100%" viewBox="0 0 466 483" pointerEvents="none">
      <Defs>
        <RimGradient id={gradientId} transform={gradient.gradientTransform} colors={colors} />
        <Pattern id={textureId} width={13} height={13} patternUnits="userSpaceOnUse">
          <Circle cx={2} cy={3} r={0.72} fill="#FFF8EF" opacity={0.16} />
          <Circle cx={10} cy={9} r={0.62} fill="#281B16" opacity={0.12} />
          <Path d="M0 6.5 6.5 0M6.5 13 13 6.5" stroke="#FFF8EF" strokeWidth={0.55} opacity={0.07} />
        </Pattern>
      </Defs>
      {shape(gradientId)}
      {shape(textureId)}
    </Svg>
  )
}
