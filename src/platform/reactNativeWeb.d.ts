/** Creates an HTML or SVG element that supports `style` and `testID` like a View. */
declare module 'react-native-web/dist/exports/createElement' {
  import type {ReactElement} from 'react'

  export default function createElement(tag: string, props: object): ReactElement
}
