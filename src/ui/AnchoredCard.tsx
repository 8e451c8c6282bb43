import {type ComponentRef, type ReactNode, type Ref, useState} from 'react'
import {
  type LayoutChangeEvent,
  Pressable,
  ScrollView,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native'

export interface CardSize {
  width: number
  height: number
}

interface AnchoredCardProps {
  /** Returns the card's position. Its size is null before the first layout. */
  place: (size: CardSize | null) => ViewStyle & {maxHeight: number}
  /** Accessible name of the area around the card, which closes it. */
  closeLabel: string
  onClose: () => void
  backdrop?: Ref<ComponentRef<typeof View>>
  children: ReactNode
}

/** Padding for the card's shadow, which the scroll view would clip. */
const SHADOW = 8

/** A card at a given position in its window. It scrolls if it is higher than `maxHeight`. */
export function AnchoredCard({place, closeLabel, onClose, backdrop, children}: AnchoredCardProps) {
  const [size, setSize] = useState<CardSize | null>(null)
  const measure = ({nativeEvent}: LayoutChangeEvent) => {
    const {width, height} = nativeEvent.layout
    setSize(last =>
      last && Math.abs(last.width - width) < 0.5 && Math.abs(last.height - height) < 0.5
        ? last
        : {width, height},
    )
  }
  const style = place(size)
  return (
    <>
      <Pressable
        ref={backdrop}
        accessibilityRole="button"
        accessibilityLabel={closeLabel}
        // Not focusable by keyboard, which closes the card with Escape.
        tabIndex={-1}
        style={styles.backdrop}
        onPress={onClose}
      />
      <ScrollView
        bounces={false}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        style={[styles.card, style, {maxHeight: style.maxHeight + 2 * SHADOW}]}
        contentContainerStyle={styles.room}
      >
        <View accessibilityViewIsModal onLayout={measure}>
          {children}
        </View>
      </ScrollView>
    </>
  )
}

const styles = StyleSheet.create({
  backdrop: {...StyleSheet.absoluteFill, cursor: 'auto'},
  card: {position: 'absolute', flexGrow: 0, margin: -SHADOW},
  room: {padding: SHADOW},
})
