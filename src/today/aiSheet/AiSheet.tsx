import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {BottomSheet} from '@/ui/BottomSheet'

interface AiSheetProps {
  visible: boolean
  title: string
  /** The sheet has gone, whoever closed it. */
  onClose: () => void
  /** Stays above the scrolling part. */
  header: ReactNode
  /** Names what is shown: the next one is read from its top. */
  step: string
  children: ReactNode
}

const SNAP_POINTS = ['92%']

/** The frame of the day plan and of the next steps. */
export function AiSheet({visible, title, onClose, header, step, children}: AiSheetProps) {
  const {bottom} = useSafeAreaInsets()
  return (
    <BottomSheet
      visible={visible}
      title={title}
      snapPoints={SNAP_POINTS}
      backdropOpacity={0.18}
      onClose={onClose}
      // One that was opened again while it left stays open.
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
