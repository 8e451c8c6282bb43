import type {SvgProps as PhoneSvgProps} from 'react-native-svg/lib/typescript/elements/Svg'

/** The browser's types of the package leave this one out, and the icons' properties are built on it. */
declare module 'react-native-svg' {
  export interface SvgProps extends PhoneSvgProps {}
}
