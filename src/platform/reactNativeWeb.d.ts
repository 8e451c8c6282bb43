/** Draws an element of the page with the style and the test id of a view. */
declare module 'react-native-web/dist/exports/createElement' {
  import type {ReactElement} from 'react'

  export default function createElement(tag: string, props: object): ReactElement
}
