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
 * A modal window. The platform sends the back key only to the window, which passes it to the topmost
 * handler inside. Without one, `onRequestClose` is called.
 */
export function ModalWindow({onRequestClose, children, ...window}: ModalWindowProps) {
  const [backKeys] = useState(createBackHandlerStack)
  const {visible = true} = window
  const goBack = useLatestCallback(() => {
    if (!backKeys.press()) onRequestClose?.()
  })
  // Phones send the back key to the topmost window. In browsers, the modal would receive it only after its
  // fade-in, so it subscribes itself.
  const subscribesItself = Platform.OS === 'web' && visible
  useEffect(
    () => (subscribesItself ? subscribeToBackKey(goBack) : undefined),
    [subscribesItself, goBack],
  )
  return (
    <Modal {...window} onRequestClose={goBack}>
      <BackKeyContext value={backKeys.add}>{children}</BackKeyContext>
      <TopmostWindowPortalHost isOpen={visible} />
    </Modal>
  )
}
