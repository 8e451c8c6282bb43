import {useEffect, useState} from 'react'
import {Modal, type ModalProps, Platform} from 'react-native'
import {subscribeToBackKey} from './backKey'
import {createBackHandlerStack} from './backHandlerStack'
import {BackKeyContext} from './useBackKey'
import {useLatestCallback} from './useLatestCallback'
import {TopmostWindowPortalHost} from './TopmostWindowPortal'

interface ModalWindowProps extends Omit<ModalProps, 'onRequestClose'> {
  onRequestClose?: () => void
}

/**
 * A window above the app. The platform tells only the window itself of the back key, which closes
 * what is open inside before it asks to close the window.
 */
export function ModalWindow({onRequestClose, children, ...window}: ModalWindowProps) {
  const [backKeys] = useState(createBackHandlerStack)
  const {visible = true} = window
  const goBack = useLatestCallback(() => {
    if (!backKeys.press()) onRequestClose?.()
  })
  // A phone tells the window that is in front. In a browser it would hear of the key only once it has faded in.
  const isListening = Platform.OS === 'web' && visible
  useEffect(() => (isListening ? subscribeToBackKey(goBack) : undefined), [isListening, goBack])
  return (
    <Modal {...window} onRequestClose={goBack}>
      <BackKeyContext value={backKeys.add}>{children}</BackKeyContext>
      <TopmostWindowPortalHost isOpen={visible} />
    </Modal>
  )
}
