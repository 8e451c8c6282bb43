import {usePathname, useRouter} from 'expo-router'
import {useEffect} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {isAuthRoute} from '@/auth/postAuthRedirect'
import {lazyComponent} from '@/ui/lazyComponent'
import {useSettingsRequest, useSettingsSheet} from './SettingsSheetProvider'

const SettingsSheet = lazyComponent(() => import('./SettingsSheet'), 'SettingsSheet')

/** Stands once beside the routes: the settings open over whichever of them is shown. */
export function SettingsSheetHost() {
  const {isAuthenticated, isBootstrapping} = useAuth()
  const {closeSettings} = useSettingsSheet()
  const request = useSettingsRequest()
  const router = useRouter()
  const path = usePathname()

  // Whoever has to sign in first, for example after a forgotten PIN, finds no settings in the way.
  const isSignInDue = !isAuthenticated && isAuthRoute(path)
  useEffect(() => {
    if (isSignInDue && request) closeSettings()
  }, [isSignInDue, request, closeSettings])

  function close() {
    closeSettings()
    if (!path.startsWith('/settings')) return
    if (router.canGoBack()) router.back()
    else router.replace('/')
  }

  return (
    <SettingsSheet
      // A link may open them while the session is still being restored or unlocked.
      visible={request !== null && !isSignInDue && (isAuthenticated || !isBootstrapping)}
      initialPanel={request?.panel}
      googleCalendarCallback={request?.googleCalendarCallback}
      onGoogleCalendarCallbackHandled={request?.onGoogleCalendarCallbackHandled}
      onClose={close}
    />
  )
}
