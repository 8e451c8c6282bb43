import type {ReactNode} from 'react'
import {View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {Sheet} from '@/ui/Sheet'
import {useKeyboardLift} from '@/ui/useKeyboardLift'
import {InlinePanel} from './InlinePanel'

interface EditorFrameProps {
  title: string
  visible: boolean
  /** Renders inside the host's view instead of a modal sheet. */
  inline: boolean
  isSaving: boolean
  /** The last line leaves room below itself. */
  endsWithRoom: boolean
  /** The open picker. */
  picker: ReactNode
  onClosePicker: () => void
  onLeave: () => void
  children: ReactNode
}

/** The panel that an editor's fields stand on. */
export function EditorFrame({
  title,
  visible,
  inline,
  isSaving,
  endsWithRoom,
  picker,
  onClosePicker,
  onLeave,
  children,
}: EditorFrameProps) {
  const {bottom} = useSafeAreaInsets()
  const keyboardLift = useKeyboardLift()
  const spaceBelow = endsWithRoom ? 8 : keyboardLift > 0 ? 12 : Math.max(bottom, 12)
  const presentation = {
    title,
    visible,
    // A press beside the panel hands its event over, which an editor would take for what to do next.
    onClose: () => (picker ? onClosePicker() : onLeave()),
    overlay: picker,
  }
  const fields = (
    // What is changed while the form is being saved would be lost with it.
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
