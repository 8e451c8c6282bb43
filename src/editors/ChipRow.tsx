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
import {scrollWithWheel} from '@/ui/scrollWithWheel'
import {CHIP_HEIGHT} from './FieldChip'

/** Between the row's edge and a chip that it was moved to. */
const MARGIN = 16

export interface ChipRowHandle {
  /** Moves the chip that begins there to the row's start. */
  showFrom: (x: number) => void
}

interface ChipRowProps {
  visible: boolean
  opening: number
  gap?: number
  handle?: Ref<ChipRowHandle>
  children: ReactNode
}

/** The chips of an editor, in a row that scrolls and begins anew with each opening. */
export function ChipRow({visible, opening, gap = 8, handle, children}: ChipRowProps) {
  const row = useRef<ComponentRef<typeof ScrollView>>(null)
  // The editor answers the press that opens it; its many chips come with the next frame.
  const areChipsDue = useDeferredValue(true, false)
  useEffect(() => {
    if (!visible) return
    const frame = requestAnimationFrame(() => row.current?.scrollTo({x: 0, animated: false}))
    return () => cancelAnimationFrame(frame)
  }, [visible, opening])
  useEffect(() => (row.current ? scrollWithWheel(row.current) : undefined), [])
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
      {areChipsDue && children}
    </ScrollView>
  )
}

const styles = StyleSheet.create({
  // The row scrolls up to the panel's edges.
  row: {marginHorizontal: -MARGIN, flexGrow: 0, minHeight: CHIP_HEIGHT},
  chips: {paddingHorizontal: MARGIN},
})
