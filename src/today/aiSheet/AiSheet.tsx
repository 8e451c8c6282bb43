import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {BottomSheet} from '@/ui/BottomSheet'

interface AiSheetProps {
  visible: boolean
  title: string
  /** Called after the sheet was dismissed, by the user or by its owner. */
  onClose: () => void
  /** Stays fixed above the scrolling content. */
  header: ReactNode
  /** The current step. A new value resets the scroll position. */
  step: string
  children: ReactNode
}

const SNAP_POINTS = ['92%']

/** Shared layout of the day plan sheet and the next steps sheet. */
export function AiSheet({visible, title, onClose, header, step, children}: AiSheetProps) {
  const {bottom} = useSafeAreaInsets()
  return (
    <BottomSheet
      visible={visible}
      title={title}
      snapPoints={SNAP_POINTS}
      backdropOpacity={0.18}
      onClose={onClose}
      // If the sheet was reopened during its closing animation, keep it open.
      onDismissed={() => {
        if (!visible) onClose()
      }}
    >
      <View style={styles.header}>{header}</View>
      <BottomSheetScrollView
        key={step}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, {paddingBottom: bottom + 24}]}
      >
        {children}
      </BottomSheetScrollView>
    </BottomSheet>
  )
}

const styles = StyleSheet.create({
  header: {paddingHorizontal: 16, paddingTop: 2, paddingBottom: 14},
  content: {paddingHorizontal: 16, gap: 16},
})
