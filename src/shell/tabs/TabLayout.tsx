/*
 * Decides what a visitor to the tabs sees: a loader during bootstrapping, nothing when signed out,
 * and otherwise the header above the navigator. The navigator's own bar is replaced by
 * `MobileBottomTabBar`, which gets the navigator's props plus the keyboard state from
 * `useBarHidden`.
 */
import {Tabs} from 'expo-router'
import {StyleSheet, View} from 'react-native'
import {useAuth} from '@/auth/AuthProvider'
import {useTranslation} from '@/i18n/i18n'
import {useSendUnsentEdits} from '@/note-editor/kit/useSendUnsentEdits'
import {TandeoLoader} from '@/ui/loaders/TandeoLoader'
import {useColors} from '@/ui/theme/ThemeProvider'
import {centeredSceneStyle} from '../centeredColumnStyle'
import {MobileHeader} from '../header/MobileHeader'
import {usePreloadScreens} from '../usePreloadScreens'
import {keepFocusAboveBar} from './keepFocusAboveBar'
import {MobileBottomTabBar} from './MobileBottomTabBar'
import {useBarHidden} from './useBarHidden'

// Runs once when the module loads. In a browser each call adds another style sheet, so it must not
// move into a component.
keepFocusAboveBar()

/** Layout of the signed-in app: header, current tab, tab bar. */
export function TabLayout() {
  const {isAuthenticated, isBootstrapping} = useAuth()
  // Checked first, because until bootstrapping ends `isAuthenticated` doesn't settle whether to
  // show the app.
  if (isBootstrapping) return <TandeoLoader />
  // AuthProvider redirects signed-out users to the sign-in screen.
  return isAuthenticated ? <SignedInFrame /> : null
}

/**
 * A component of its own so that its hooks run only while signed in: signing out unmounts it,
 * which also cancels a preload timer that is still waiting.
 */
function SignedInFrame() {
  const {t} = useTranslation()
  const colors = useColors()
  const hidden = useBarHidden()
  usePreloadScreens()
  useSendUnsentEdits()
  return (
    <View style={[styles.fill, {backgroundColor: colors.background}]}>
      <MobileHeader />
      <View style={styles.fill}>
        <Tabs
          screenOptions={({route}) => ({
            headerShown: false,
            sceneStyle: [{backgroundColor: colors.background}, centeredSceneStyle(route.name)],
          })}
          tabBar={navigator => <MobileBottomTabBar {...navigator} hidden={hidden} />}
        >
          <Tabs.Screen name="index" options={{title: t('navigation.today')}} />
          <Tabs.Screen name="ai" options={{title: t('navigation.ai')}} />
          <Tabs.Screen name="tasks" options={{title: t('navigation.tasks')}} />
          <Tabs.Screen name="agents" options={{title: t('navigation.tasks'), href: null}} />
          <Tabs.Screen name="calendar" options={{title: t('navigation.calendar')}} />
          <Tabs.Screen name="notes" options={{title: t('navigation.notes')}} />
          <Tabs.Screen name="workspaces" options={{title: t('navigation.projects')}} />
        </Tabs>
      </View>
    </View>
  )
}

const styles = StyleSheet.create({fill: {flex: 1}})
