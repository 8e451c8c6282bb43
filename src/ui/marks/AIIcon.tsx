import Svg, {Path, Rect} from 'react-native-svg'
import {OrbLayers} from './OrbLayers'

const LETTER_A = 'M28.55 23h3.2L36.3 37h-2.95l-1-3.1h-4.4l-1 3.1H24z M30.15 26.4l-1.5 5.1h3z'

/** The icon of all AI features. */
export const AIIcon = ({size = 24}: {size?: number}) => (
  <Svg width={size} height={(size * 61) / 64} viewBox="0 0 64 61" pointerEvents="none">
    <OrbLayers />
    <Path d={LETTER_A} fill="#ffffff" fillRule="evenodd" />
    <Rect x={38.07} y={23} width={1.93} height={14} rx={0.6} fill="#ffffff" />
    <Sparkle x={40.08} y={17.08} span={6.15} />
    <Sparkle x={44.69} y={21.69} span={4.61} />
  </Svg>
)

const ARM = 1.54

const Sparkle = ({x, y, span}: {x: number; y: number; span: number}) => (
  <>
    <Rect x={x - span / 2} y={y - ARM / 2} width={span} height={ARM} rx={ARM / 2} fill="#ffffff" />
    <Rect x={x - ARM / 2} y={y - span / 2} width={ARM} height={span} rx={ARM / 2} fill="#ffffff" />
  </>
)
