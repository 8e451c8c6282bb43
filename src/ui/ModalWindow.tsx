import {useEffect, useState} from 'react'
import {Modal, type ModalProps} from 'react-native'
import {closeBeforeLeaving} from '@/platform/browserBack'
import {createBackKeys} from './backKeys'
import {BackKeyContext} from './useBackKey'

/**
 * A window above the app. The platform tells only the window itself of the back key, which closes
 * what is open inside before it asks to close the window.
 */
export function ModalWindow({onRequestClose, children, ...window}: ModalProps) {
  const [backKeys] = useState(createBackKeys)
  const {visible = true} = window
  useEffect(() => (visible ? closeBeforeLeaving() : undefined), [visible])
  return (
    <Modal
      {...window}
      onRequestClose={event => {
        if (!backKeys.press()) void onRequestClose?.(event)
      }}
    >
      <BackKeyContext value={backKeys.add}>{children}</BackKeyContext>
    </Modal>
  )
}
