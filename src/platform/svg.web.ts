import {Component, type ComponentProps, createRef, type CSSProperties} from 'react'
import createElement from 'react-native-web/dist/exports/createElement'

/**
 * Stands for the package `react-native-svg` in a browser, which draws all this by itself: the bundler
 * puts it in the package's place, for the icons' package too.
 */

export const Circle = 'circle'
export const Defs = 'defs'
export const Ellipse = 'ellipse'
export const G = 'g'
export const Line = 'line'
export const LinearGradient = 'linearGradient'
export const Path = 'path'
export const Pattern = 'pattern'
export const Polygon = 'polygon'
export const RadialGradient = 'radialGradient'
export const Rect = 'rect'
export const Stop = 'stop'

/** Its style and its test id are those of a view. */
export const Svg = (props: object) => createElement('svg', props)
export default Svg

/** Animated: what moves it sets a style by `setNativeProps`, and finds the element under this name. */
export class Polyline extends Component<ComponentProps<'polyline'>> {
  elementRef = createRef<SVGPolylineElement>()

  setNativeProps({style}: {style?: CSSProperties}) {
    Object.assign(this.elementRef.current?.style ?? {}, style)
  }

  override render() {
    return createElement('polyline', {...this.props, ref: this.elementRef})
  }
}
