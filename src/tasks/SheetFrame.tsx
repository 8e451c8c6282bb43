import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import type {ReactNode} from 'react'
import {useWindowDimensions} from 'react-native'
import {BottomSheet} from '@/ui/BottomSheet'
import {TASKS_SHEET_HEIGHT_RATIO} from './constants'

interface SheetFrameProps {
  children: ReactNode
  /** As tall as its content, in place of the one fixed height. */
  fitContent?: boolean
  onClose: () => void
  title: string
  visible: boolean
}

export function SheetFrame({children, fitContent = false, ...sheet}: SheetFrameProps) {
  const {height} = useWindowDimensions()
  const maxHeight = Math.round(height * TASKS_SHEET_HEIGHT_RATIO)
  return fitContent ? (
    <BottomSheet {...sheet} maxHeight={maxHeight}>
      <BottomSheetScrollView showsVerticalScrollIndicator={false}>{children}</BottomSheetScrollView>
    </BottomSheet>
  ) : (
    <BottomSheet {...sheet} snapPoints={[maxHeight]}>
      {children}
    </BottomSheet>
  )
}
