import {usePathname, useRouter} from 'expo-router'
import {useEffect} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {isAuthRoute} from '@/auth/postAuthRedirect'
import {lazyComponent} from '@/ui/lazyComponent'
import {useSettingsSheetOptions, useSettingsSheet} from './SettingsSheetProvider'

const SettingsSheet = lazyComponent(() => import('./SettingsSheet'), 'SettingsSheet')

/** Rendered once next to the routes, so the settings can open over any screen. */
export function SettingsSheetHost() {
  const {isAuthenticated, isBootstrapping} = useAuth()
  const {closeSettings} = useSettingsSheet()
  const request = useSettingsSheetOptions()
  const router = useRouter()
  const path = usePathname()

  // Closes the settings when the user must sign in, for example after a forgotten PIN.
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
      // A deep link may open the settings before the session is restored or unlocked.
      visible={request !== null && !isSignInDue && (isAuthenticated || !isBootstrapping)}
      initialPanel={request?.panel}
      googleCalendarCallback={request?.googleCalendarCallback}
      onGoogleCalendarCallbackHandled={request?.onGoogleCalendarCallbackHandled}
      onClose={close}
    />
  )
}
