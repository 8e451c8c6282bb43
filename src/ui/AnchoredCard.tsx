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
  /** Where the card goes. Its size is null until it was laid out. */
  place: (size: CardSize | null) => ViewStyle & {maxHeight: number}
  /** What a screen reader calls the space around the card, which closes it. */
  closeLabel: string
  onClose: () => void
  backdrop?: Ref<ComponentRef<typeof View>>
  children: ReactNode
}

/** Room for the card's shadow, which the scrolling view would cut off. */
const SHADOW = 8

/** A card somewhere in its window. One that is taller than its room scrolls. */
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
        // The keyboard has Escape; a screen-wide stop in its order would only be in the way.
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
