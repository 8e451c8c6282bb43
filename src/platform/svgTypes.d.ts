import type {SvgProps as PhoneSvgProps} from 'react-native-svg/lib/typescript/elements/Svg'

/** react-native-svg doesn't export `SvgProps` in its web types, but the icons' types use it. */
declare module 'react-native-svg' {
  export interface SvgProps extends PhoneSvgProps {}
}
