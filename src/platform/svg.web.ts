import {Component, type ComponentProps, createRef, type CSSProperties} from 'react'
import createElement from 'react-native-web/dist/exports/createElement'

/**
 * Replaces `react-native-svg` in the browser, which draws SVG elements natively. Metro substitutes this
 * file in all packages, including the icons.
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

/**
 * Supports `style` and `testID` like a View. Hidden from screen readers, which would read each icon as an unnamed
 * image.
 */
export const Svg = (props: object) => createElement('svg', {...props, 'aria-hidden': true})
export default Svg

/**
 * A polyline that can be animated with `setNativeProps`. Reanimated finds the element through `elementRef`.
 */
export class Polyline extends Component<ComponentProps<'polyline'>> {
  elementRef = createRef<SVGPolylineElement>()

  setNativeProps({style}: {style?: CSSProperties}) {
    Object.assign(this.elementRef.current?.style ?? {}, style)
  }

  override render() {
    return createElement('polyline', {...this.props, ref: this.elementRef})
  }
}
