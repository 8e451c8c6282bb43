import {useId} from 'react'
import {Circle, Defs, Path} from 'react-native-svg'
import {ORB, RIM_COLORS, RimGradient, rimTransform} from './orb'

/** The orb in color. Use it in an SVG whose view box is 64 × 61. */
export function OrbLayers() {
  // SVG IDs are shared by the whole page in browsers, and a gradient defined in a hidden tab isn't painted,
  // so IDs are unique.
  const id = useId()
  return (
    <>
      <Defs>
        <RimGradient
          id={`${id}first`}
          transform={rimTransform(32.0167, 30.6891, 30, 26, 35)}
          colors={RIM_COLORS.first}
        />
        <RimGradient
          id={`${id}second`}
          transform={rimTransform(32.0033, 30.5973, -70, 26, 35)}
          colors={RIM_COLORS.second}
        />
        <RimGradient
          id={`${id}third`}
          transform={rimTransform(32, 30, 90, 30, 30)}
          colors={RIM_COLORS.third}
        />
      </Defs>
      <Path d={ORB.first} fill={`url(#${id}first)`} />
      <Path d={ORB.second} fill={`url(#${id}second)`} opacity={0.8} />
      <Circle {...ORB.disc} fill={`url(#${id}third)`} opacity={0.6} />
    </>
  )
}
