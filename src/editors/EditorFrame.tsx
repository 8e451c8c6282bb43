import type {ReactNode} from 'react'
import {View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {Sheet} from '@/ui/Sheet'
import {useKeyboardLift} from '@/ui/useKeyboardLift'
import {InlinePanel} from './InlinePanel'

interface EditorFrameProps {
  title: string
  visible: boolean
  /** Renders inside the parent's view instead of a modal sheet. */
  inline: boolean
  isSaving: boolean
  /** Whether the last row already has space below it. */
  hasSpaceAtEnd: boolean
  /** The open picker. */
  picker: ReactNode
  onClosePicker: () => void
  onLeave: () => void
  children: ReactNode
}

/** The sheet or inline panel around an editor's fields. */
export function EditorFrame({
  title,
  visible,
  inline,
  isSaving,
  hasSpaceAtEnd,
  picker,
  onClosePicker,
  onLeave,
  children,
}: EditorFrameProps) {
  const {bottom} = useSafeAreaInsets()
  const keyboardLift = useKeyboardLift()
  const spaceBelow = hasSpaceAtEnd ? 8 : keyboardLift > 0 ? 12 : Math.max(bottom, 12)
  const presentation = {
    title,
    visible,
    // Ignores the press event, which `onLeave` would take for its optional callback.
    onClose: () => (picker ? onClosePicker() : onLeave()),
    overlay: picker,
  }
  const fields = (
    // Disabled while saving, because changes made then would be lost.
    <View style={{paddingBottom: spaceBelow, pointerEvents: isSaving ? 'none' : 'auto'}}>
      {children}
    </View>
  )
  return inline ? (
    <InlinePanel {...presentation}>{fields}</InlinePanel>
  ) : (
    <Sheet
      {...presentation}
      snapPoints={['78%']}
      showHeader={false}
      showHandle={false}
      contentPaddingBottom={0}
    >
      {fields}
    </Sheet>
  )
}
