import {LockSheet} from '../lock/LockSheet'
import type {PinSetupMode} from '../types'
import {pinCopy} from './pinCopy'
import {PinSetupForm, type PinSetupFormProps} from './PinSetupForm'

interface PinSetupSheetProps extends Pick<
  PinSetupFormProps,
  'onSetPin' | 'onDismiss' | 'onReauthenticate'
> {
  visible: boolean
  mode: PinSetupMode
}

export function PinSetupSheet({visible, mode, onDismiss, ...operations}: PinSetupSheetProps) {
  if (!visible) return null
  const titles = {
    setup: pinCopy.setupTitle,
    reset: pinCopy.setupTitle,
    change: pinCopy.currentTitle,
    disable: pinCopy.disableTitle,
  }
  return (
    <LockSheet
      title={titles[mode]}
      maxWidth={760}
      testID="pin-setup-sheet"
      scrollTestID="pin-setup-scroll"
      // If dismissing fails, the sheet stays open. The form's own button shows the error.
      onClose={() => void onDismiss().catch(() => {})}
    >
      {/* The key resets the form when the mode changes. */}
      <PinSetupForm key={mode} mode={mode} onDismiss={onDismiss} {...operations} />
    </LockSheet>
  )
}
