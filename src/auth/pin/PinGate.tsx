import {lazyComponent} from '@/ui/lazyComponent'
import type {PinSetupMode} from '../types'
import {PinLockScreen, type PinLockScreenProps} from './PinLockScreen'
import type {PinSetupFormProps} from './PinSetupForm'

// The lock itself stands in the first script: it may be the first thing to show.
const PinSetupSheet = lazyComponent(() => import('./PinSetupSheet'), 'PinSetupSheet')

interface PinGateProps extends Omit<PinLockScreenProps, 'visible'> {
  setupVisible: boolean
  setupMode: PinSetupMode
  unlockRequired: boolean
  onSetPin: PinSetupFormProps['onSetPin']
  onDismissSetup: PinSetupFormProps['onDismiss']
}

/** What is locked comes before what could be set up. */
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
