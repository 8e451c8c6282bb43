import {lazyComponent} from '@/ui/lazyComponent'
import type {PinSetupMode} from '../types'
import {PinLockScreen, type PinLockScreenProps} from './PinLockScreen'
import type {PinSetupFormProps} from './PinSetupForm'

// `PinLockScreen` isn't loaded lazily, because it can be the first screen.
const PinSetupSheet = lazyComponent(() => import('./PinSetupSheet'), 'PinSetupSheet')

interface PinGateProps extends Omit<PinLockScreenProps, 'visible'> {
  setupVisible: boolean
  setupMode: PinSetupMode
  unlockRequired: boolean
  onSetPin: PinSetupFormProps['onSetPin']
  onDismissSetup: PinSetupFormProps['onDismiss']
}

/** Shows the PIN lock, or the PIN setup if the app isn't locked. */
export const PinGate = ({
  setupVisible,
  setupMode,
  unlockRequired,
  onSetPin,
  onDismissSetup,
  ...lock
}: PinGateProps) => (
  <>
    <PinSetupSheet
      visible={setupVisible && !unlockRequired}
      mode={setupMode}
      onSetPin={onSetPin}
      onDismiss={onDismissSetup}
      onReauthenticate={lock.onReauthenticate}
    />
    <PinLockScreen {...lock} visible={unlockRequired} />
  </>
)
