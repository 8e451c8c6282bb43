/*
 * Renders a button that opens a picker in a transparent modal, placed by the button's measured
 * position. The picker comes from a render function that receives close, so it can dismiss itself.
 */
import {type ComponentRef, type ReactNode, useRef, useState} from 'react'
import {Modal, View} from 'react-native'
import {measureAnchor} from '@/editors/measureAnchor'
import {PickerLayer} from '@/editors/PickerLayer'
import type {AnchorRect} from '@/editors/types'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'

interface PickerButtonProps {
  label: string
  children: (close: () => void) => ReactNode
}

/** Opens a picker as the editors do. */
export function PickerButton({label, children}: PickerButtonProps) {
  // The view around the button is what gets measured; collapsable={false} keeps Android from
  // flattening it away.
  const control = useRef<ComponentRef<typeof View>>(null)
  // The outer null means closed. An object whose anchor is null is still open, only without a
  // position.
  const [opened, setOpened] = useState<{anchor: AnchorRect | null} | null>(null)
  const close = () => setOpened(null)
  // Measures before opening, so the layer has its anchor from the first frame.
  const open = async () => setOpened({anchor: await measureAnchor(control.current)})
  return (
    <View ref={control} collapsable={false}>
      <PrimaryButton variant="soft" label={label} onPress={() => void open()} />
      <Modal
        visible={opened !== null}
        transparent
        statusBarTranslucent
        navigationBarTranslucent
        onRequestClose={close}
      >
        <PickerLayer anchor={opened?.anchor ?? null} closeLabel="Close picker" onClose={close}>
          {children(close)}
        </PickerLayer>
      </Modal>
    </View>
  )
}
