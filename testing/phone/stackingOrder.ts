/**
 * In which order Android draws. It takes what has no need of a view of its own out of the tree, then goes
 * by elevation, then by `zIndex`, and only then by the order in which things were written.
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
  name: string
  zIndex: number
  elevation: number
  /** Covers all that its parent holds, whatever the sizes are. */
  fills: boolean
}

export const styleOf = ({props}: HostNode): ViewStyle =>
  StyleSheet.flatten(props.style as ViewProps['style']) ?? {}

/** Nothing of it is on the screen. */
export const isNotDisplayed = (node: HostNode) =>
  node.props.activityState === 0 || styleOf(node).display === 'none'

export const textOf = (node: HostNode | string): string =>
  typeof node === 'string'
    ? node
    : isNotDisplayed(node)
      ? ''
      : node.children.map(textOf).filter(Boolean).join(' ')

const isSeen = (color?: ColorValue) => color != null && color !== 'transparent'

const HANDLERS = /^on(Touch|Responder|Pointer|MoveShould|StartShould|Click)/

/** Whether the order of what it holds is a matter of its own. */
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
    isSeen(style.shadowColor) ||
    Boolean(style.elevation)
  )
}

const fillsParent = ({position, top, right, bottom, left}: ViewStyle) =>
  position === 'absolute' && [top, right, bottom, left].every(edge => edge === 0)

/** Names each pair where what was meant to lie above is drawn below. */
export function findStackingErrors(root: HostNode): string[] {
  const found: string[] = []

  function collect(parent: HostNode, layers: Layer[]) {
    for (const node of parent.children) {
      if (typeof node === 'string' || isNotDisplayed(node)) continue
      const style = styleOf(node)
      const isOwn = createsStackingContext(node, style)
      layers.push({
        name: `${node.props.accessibilityLabel ?? node.props.testID ?? node.type} “${textOf(node).slice(0, 60)}”`,
        zIndex: isOwn ? (style.zIndex ?? 0) : 0,
        elevation: style.elevation ?? 0,
        fills: fillsParent(style),
      })
      if (isOwn) visit(node)
      else collect(node, layers)
    }
  }

  function visit(parent: HostNode) {
    if (parent.type === 'Text') return
    const layers: Layer[] = []
    collect(parent, layers)
    const meant = layers.toSorted((one, other) => one.zIndex - other.zIndex)
    for (const [index, above] of meant.entries()) {
      const over = meant
        .slice(0, index)
        .find(below => below.elevation > above.elevation && (below.fills || above.fills))
      if (over) found.push(`${above.name} lies behind ${over.name}`)
    }
  }
  visit(root)
  return found
}

/** A browser shows letters that stand in no `Text`; a phone ends the app. */
export function findLooseText(parent: HostNode): string[] {
  if (parent.type === 'Text') return []
  return parent.children.flatMap(child =>
    typeof child === 'string' ? `“${child}” stands outside of any Text` : findLooseText(child),
  )
}
