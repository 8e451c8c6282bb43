import {useRouter} from 'expo-router'
import {useEffect, useRef, useState} from 'react'
import {AiConsentPromptHost} from '@/auth/consent/AiConsentPromptHost'
import {useAiConsent} from '@/auth/consent/context'
import {TEXT_CONSENT_REQUEST} from '@/auth/consent/textConsentRequest'
import {systemCopy} from '@/i18n/systemCopy'
import {BottomSheet, type BottomSheetHandle} from '@/ui/BottomSheet'
import {radii} from '@/ui/theme/palettes'
import {settingsCopy} from './copy'
import {SettingsScreen} from './SettingsScreen'
import type {SettingsPanelId} from './types'

interface SettingsSheetProps {
  visible: boolean
  initialPanel?: SettingsPanelId
  googleCalendarCallback?: boolean
  onGoogleCalendarCallbackHandled?: () => void
  onClose: () => void
}

const SNAP_POINTS = ['93%']

export function SettingsSheet({
  visible,
  initialPanel = 'overview',
  googleCalendarCallback = false,
  onGoogleCalendarCallbackHandled,
  onClose,
}: SettingsSheetProps) {
  const {requestAiConsent} = useAiConsent()
  const router = useRouter()
  const sheet = useRef<BottomSheetHandle>(null)
  const isPresented = useRef(false)
  const afterClosing = useRef<() => void>(undefined)
  const [panel, setPanel] = useState(initialPanel)
  // Keeps the panel while the closing animation runs.
  if (visible && panel !== initialPanel) setPanel(initialPanel)

  useEffect(() => {
    if (visible) isPresented.current = true
  }, [visible])

  function handleDismissed() {
    isPresented.current = false
    // If the sheet was closed by its owner, the settings route is still open; `onClose` leaves it.
    if (!visible) onClose()
    runAfterClosing()
  }
  function runAfterClosing() {
    afterClosing.current?.()
    afterClosing.current = undefined
  }
  // Resolves a pending sign-out when the sheet is unmounted.
  useEffect(() => runAfterClosing, [])

  function closeBeforeSessionExit(): Promise<void> {
    if (!isPresented.current) {
      onClose()
      return Promise.resolve()
    }
    return new Promise(resolve => {
      afterClosing.current = resolve
      sheet.current?.close()
    })
  }

  return (
    <>
      <BottomSheet
        ref={sheet}
        visible={visible}
        onClose={onClose}
        onDismissed={handleDismissed}
        snapPoints={SNAP_POINTS}
        title={settingsCopy.title}
        backdropOpacity={0.28}
        backdropLabel={systemCopy.closeSettingsOutside}
        backgroundStyle={{borderTopLeftRadius: radii.xl, borderTopRightRadius: radii.xl}}
        handleIndicatorStyle={{width: 42, height: 5}}
      >
        <SettingsScreen
          key={panel}
          initialPanel={panel}
          googleCalendarCallback={googleCalendarCallback}
          onGoogleCalendarCallbackHandled={onGoogleCalendarCallbackHandled}
          onBeforeSessionExit={closeBeforeSessionExit}
          onOpenOnboarding={() => {
            onClose()
            // The Today screen expands the checklist when this parameter changes, so it needs a new value each time.
            router.replace({pathname: '/', params: {expandOnboarding: String(Date.now())}})
          }}
          onRequestAiConsent={() =>
            requestAiConsent({
              ...TEXT_CONSENT_REQUEST,
              promptTarget: 'settings',
            })
          }
        />
      </BottomSheet>
      <AiConsentPromptHost target="settings" />
    </>
  )
}
