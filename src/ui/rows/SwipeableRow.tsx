/*
 * Renders a row whose buttons lie at its sides until a swipe or keyboard focus reveals them. Each
 * side's list becomes a render function for the swipeable, and a shared ref lets the buttons open
 * and close the row themselves. A button takes its colors from the theme by tone, while its
 * handlers come from the row, so a press passes through the row before it reaches the caller's
 * action.
 */
import {type ReactNode, useRef} from 'react'
import {type FocusEvent, Pressable, StyleSheet, View} from 'react-native'
import Swipeable, {type SwipeableMethods} from 'react-native-gesture-handler/ReanimatedSwipeable'
import {Ionicon, type IoniconName} from '../kit/Ionicon'
import {Text} from '../Text'
import {suppressClickAfterDrag, isKeyboardFocus} from './rowGestures'
import {radii, type ThemePalette} from '../theme/palettes'
import {useColors} from '../theme/ThemeProvider'

type SwipeActionTone = 'green' | 'amber' | 'rose' | 'blue' | 'violet'

interface SwipeAction {
  /** Also the React key, so it must be unique on its side. */
  label: string
  icon: IoniconName
  tone?: SwipeActionTone
  onPress: () => void
}

interface SwipeableRowProps {
  children: ReactNode
  /** Revealed by a swipe to the right. */
  leftActions?: readonly SwipeAction[]
  /** Revealed by a swipe to the left. */
  rightActions?: readonly SwipeAction[]
}

export function SwipeableRow({children, leftActions, rightActions}: SwipeableRowProps) {
  const row = useRef<SwipeableMethods>(null)
  // Gives undefined for a missing or empty list, so the swipeable gets no render function for that
  // side.
  const pane = (actions: readonly SwipeAction[] | undefined, side: 'left' | 'right') =>
    actions?.length
      ? () => (
          <View style={[styles.pane, side === 'right' && styles.rightPane]}>
            {actions.map(action => (
              <ActionButton
                key={action.label}
                action={action}
                // Opens the row when an action gets keyboard focus, since the action would otherwise be
                // hidden under the row.
                onFocus={event => {
                  // In browsers a press can focus the button too, and that focus must not move the
                  // row.
                  if (!isKeyboardFocus(event)) return
                  if (side === 'left') row.current?.openLeft()
                  else row.current?.openRight()
                }}
                onBlur={() => row.current?.close()}
                onPress={() => {
                  // Closing comes first, so the row has already been told to close when the
                  // caller's action runs, even if that action throws.
                  row.current?.close()
                  action.onPress()
                }}
              />
            ))}
          </View>
        )
      : undefined

  return (
    <Swipeable
      ref={row}
      friction={1.5}
      leftThreshold={42}
      rightThreshold={42}
      overshootLeft={false}
      overshootRight={false}
      onSwipeableOpenStartDrag={suppressClickAfterDrag}
      onSwipeableCloseStartDrag={suppressClickAfterDrag}
      renderLeftActions={pane(leftActions, 'left')}
      renderRightActions={pane(rightActions, 'right')}
    >
      {children}
    </Swipeable>
  )
}

interface ActionButtonProps {
  action: SwipeAction
  onPress: () => void
  onFocus: (event: FocusEvent) => void
  onBlur: () => void
}

/**
 * The handlers are passed apart from `action`, because its own `onPress` would run without closing
 * the row.
 */
function ActionButton({action, ...handlers}: ActionButtonProps) {
  const {fill, ink} = toneColors(useColors(), action.tone)
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={action.label}
      {...handlers}
      style={({pressed}) => [styles.action, {backgroundColor: fill}, pressed && styles.pressed]}
    >
      <Ionicon name={action.icon} size={18} color={ink} />
      <Text style={[styles.label, {color: ink}]}>{action.label}</Text>
    </Pressable>
  )
}

/**
 * With the tone 'rose', the fill is `roseSoft` and the ink is `rose`. Without a tone, the button
 * has no fill and uses the theme's `ink`. A new tone needs both colors in the palette.
 */
function toneColors(colors: ThemePalette, tone?: SwipeActionTone) {
  return tone
    ? {fill: colors[`${tone}Soft`], ink: colors[tone]}
    : {fill: undefined, ink: colors.ink}
}

/**
 * A single button of 86 leaves 6 of the pane's minimum width of 92 free; `rightPane` moves that
 * button to the far end.
 */
const styles = StyleSheet.create({
  pane: {
    minWidth: 92,
    marginBottom: 12,
    flexDirection: 'row',
    alignItems: 'stretch',
    borderRadius: radii.lg,
    overflow: 'hidden',
  },
  rightPane: {justifyContent: 'flex-end'},
  action: {width: 86, alignItems: 'center', justifyContent: 'center', gap: 5},
  pressed: {opacity: 0.78},
  label: {fontSize: 11, fontWeight: '600', textAlign: 'center'},
})
