/**
 * Finds views that Android draws in the wrong order. React Native creates no native view for a view that only
 * affects the layout. Android draws the remaining ones by elevation, `zIndex` and order in the tree.
 */
import {type ColorValue, StyleSheet, type ViewProps, type ViewStyle} from 'react-native'

export interface HostNode {
  type: string
  props: {accessibilityLabel?: string; placeholder?: string; testID?: string} & Record<
    string,
    unknown
  >
  children: (HostNode | string)[]
  parent?: HostNode | null
}

interface Layer {
  node: HostNode
  zIndex: number
  elevation: number
  /** The view covers its whole parent. */
  fills: boolean
}

export const styleOf = ({props}: HostNode): ViewStyle =>
  StyleSheet.flatten(props.style as ViewProps['style']) ?? {}

/** Returns whether the node and its children are hidden. */
export const isNotDisplayed = (node: HostNode) =>
  node.props.activityState === 0 || styleOf(node).display === 'none'

export const textOf = (node: HostNode | string): string =>
  typeof node === 'string'
    ? node
    : isNotDisplayed(node)
      ? ''
      : node.children.map(textOf).filter(Boolean).join(' ')

const isVisibleColor = (color?: ColorValue) => color != null && color !== 'transparent'

const HANDLERS = /^on(Touch|Responder|Pointer|MoveShould|StartShould|Click)/

/** Returns whether the view gets a native view, so that its children are sorted separately. */
function createsStackingContext(node: HostNode, style: ViewStyle): boolean {
  if (node.type !== 'View') return true
  const {props} = node
  const pointerEvents = style.pointerEvents ?? props.pointerEvents
  return (
    Object.keys(props).some(name => HANDLERS.test(name) && props[name]) ||
    props.collapsable === false ||
    pointerEvents === 'none' ||
    pointerEvents === 'box-only' ||
    Boolean(props.nativeID || props.id || props.accessible || props.accessibilityViewIsModal) ||
    (props.importantForAccessibility ?? 'auto') !== 'auto' ||
    (style.opacity ?? 1) !== 1 ||
    Boolean(style.transform) ||
    (style.zIndex != null && style.position !== 'static') ||
    (style.overflow ?? 'visible') !== 'visible' ||
    isVisibleColor(style.shadowColor) ||
    Boolean(style.elevation)
  )
}

const fillsParent = ({position, top, right, bottom, left}: ViewStyle) =>
  position === 'absolute' && [top, right, bottom, left].every(edge => edge === 0)

const describeNode = (node: HostNode) =>
  `${node.props.accessibilityLabel ?? node.props.testID ?? node.type} “${textOf(node).slice(0, 60)}”`

/** Returns a message for each view that should be on top but is drawn below another. */
export function findStackingErrors(root: HostNode): string[] {
  const found: string[] = []

  function collect(parent: HostNode, layers: Layer[]) {
    for (const node of parent.children) {
      if (typeof node === 'string' || isNotDisplayed(node)) continue
      const style = styleOf(node)
      const hasNativeView = createsStackingContext(node, style)
      layers.push({
        node,
        zIndex: hasNativeView ? (style.zIndex ?? 0) : 0,
        elevation: style.elevation ?? 0,
        fills: fillsParent(style),
      })
      if (hasNativeView) visit(node)
      else collect(node, layers)
    }
  }

  function visit(parent: HostNode) {
    if (parent.type === 'Text') return
    const layers: Layer[] = []
    collect(parent, layers)
    const intendedOrder = layers.toSorted((one, other) => one.zIndex - other.zIndex)
    for (const [index, above] of intendedOrder.entries()) {
      const covering = intendedOrder
        .slice(0, index)
        .find(below => below.elevation > above.elevation && (below.fills || above.fills))
      if (covering)
        found.push(`${describeNode(above.node)} is covered by ${describeNode(covering.node)}`)
    }
  }
  visit(root)
  return found
}

/** Finds text outside a `Text` component: browsers show it, phones crash. */
export function findLooseText(parent: HostNode): string[] {
  if (parent.type === 'Text') return []
  return parent.children.flatMap(child =>
    typeof child === 'string' ? `“${child}” is outside of a Text component` : findLooseText(child),
  )
}
