import {
  type ComponentRef,
  type ReactNode,
  type Ref,
  useDeferredValue,
  useEffect,
  useImperativeHandle,
  useRef,
} from 'react'
import {ScrollView, StyleSheet} from 'react-native'
import {enableRowScrolling} from '@/ui/enableRowScrolling'
import {CHIP_HEIGHT} from './ChipButton'

/** Space between the row's edge and the chip that it scrolls to. */
const MARGIN = 16

export interface ChipRowHandle {
  /** Scrolls the chip at this x position to the start of the row. */
  showFrom: (x: number) => void
}

interface ChipRowProps {
  visible: boolean
  opening: number
  gap?: number
  handle?: Ref<ChipRowHandle>
  children: ReactNode
}

/** A scrollable row with an editor's chips. It scrolls back to the start whenever the editor opens. */
export function ChipRow({visible, opening, gap = 8, handle, children}: ChipRowProps) {
  const row = useRef<ComponentRef<typeof ScrollView>>(null)
  // The chips render in a second pass, because rendering all of them at once would delay opening the editor.
  const shouldRenderChips = useDeferredValue(true, false)
  useEffect(() => {
    if (!visible) return
    const frame = requestAnimationFrame(() => row.current?.scrollTo({x: 0, animated: false}))
    return () => cancelAnimationFrame(frame)
  }, [visible, opening])
  useEffect(() => (row.current ? enableRowScrolling(row.current) : undefined), [])
  useImperativeHandle(handle, () => ({
    showFrom: x => row.current?.scrollTo({x: Math.max(0, x - MARGIN), animated: true}),
  }))
  return (
    <ScrollView
      ref={row}
      horizontal
      bounces={false}
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.row}
      contentContainerStyle={[styles.chips, {gap}]}
    >
      {shouldRenderChips && children}
    </ScrollView>
  )
}

const styles = StyleSheet.create({
  // Negative margins let the row scroll up to the panel's edges.
  row: {marginHorizontal: -MARGIN, flexGrow: 0, minHeight: CHIP_HEIGHT},
  chips: {paddingHorizontal: MARGIN},
})
