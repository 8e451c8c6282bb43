/** The drawing package's browser types leave this one out, and the icons' own types build on it. */
import type {SvgProps as DrawingProps} from 'react-native-svg/lib/typescript/elements/Svg'

declare module 'react-native-svg' {
  // eslint-disable-next-line typescript/no-empty-interface
  export interface SvgProps extends DrawingProps {}
}
