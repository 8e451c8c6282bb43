import {type ComponentRef, useEffect, useRef} from 'react'
import {
  Image,
  KeyboardAvoidingView,
  ScrollView,
  StyleSheet,
  useWindowDimensions,
  View,
} from 'react-native'
import {SafeAreaView} from 'react-native-safe-area-context'
import {getAppLocale} from '@/i18n/locale'
import {links} from '@/platform/links'
import {KEYBOARD_DISMISSAL} from '@/ui/kit/platformProps'
import {palettes} from '@/ui/theme/palettes'
import {getLegalUrl} from '../consent/legal'
import {LoginBrand} from './LoginBrand'
import {LoginFooter} from './LoginFooter'
import {SignInBlock} from './SignInBlock'
import {useSignInForm} from './useSignInForm'

const DESKTOP_WIDTH = 1024
const TABLET_WIDTH = 768
/** Makes the brand as high as the sign-in form beside it. */
const DESKTOP_BRAND_SIZE = 536.5853658536586

const pictures = {
  desktop: require('../../../assets/images/auth-bg.png') as number,
  tablet: require('../../../assets/images/auth-bg-tablet.png') as number,
  phone: require('../../../assets/images/auth-bg-mobile.png') as number,
}

/** Always uses the light palette, to match the background pictures. */
export function AuthScreen() {
  const {width} = useWindowDimensions()
  const form = useSignInForm()
  const locale = getAppLocale()
  const isDesktop = width >= DESKTOP_WIDTH
  const picture = isDesktop ? 'desktop' : width >= TABLET_WIDTH ? 'tablet' : 'phone'

  // On a low screen, scrolls to the end, because the form's button and messages would otherwise be below
  // the visible area.
  const page = useRef<ComponentRef<typeof ScrollView>>(null)
  useEffect(() => {
    if (form.mode !== 'options') page.current?.scrollToEnd({animated: false})
  }, [form.mode, form.error, form.isEmailSent])

  return (
    <View style={styles.screen}>
      <Image
        source={pictures[picture]}
        resizeMode={isDesktop ? 'cover' : 'stretch'}
        style={styles.picture}
        accessible={false}
      />
      <SafeAreaView style={styles.fill}>
        <KeyboardAvoidingView behavior="padding" style={styles.fill}>
          <ScrollView
            ref={page}
            bounces={false}
            keyboardDismissMode={KEYBOARD_DISMISSAL}
            keyboardShouldPersistTaps="handled"
            contentContainerStyle={[styles.page, isDesktop && styles.pageDesktop]}
          >
            <View testID="auth-brand" style={isDesktop && styles.brandDesktop}>
              <LoginBrand
                iconSize={isDesktop ? DESKTOP_BRAND_SIZE : Math.min(width, 340)}
                isDesktop={isDesktop}
              />
            </View>
            {isDesktop ? <View style={styles.divider} /> : null}
            <View
              testID="auth-sign-in-block"
              style={[
                styles.block,
                isDesktop
                  ? styles.blockDesktop
                  : form.mode === 'options'
                    ? styles.blockOverOrb
                    : styles.blockUnderOrb,
              ]}
            >
              <SignInBlock form={form} isDesktop={isDesktop} />
            </View>
          </ScrollView>
          <LoginFooter
            accepted={form.isAccepted}
            error={form.isConsentMissing}
            locale={locale}
            onAccept={form.accept}
            openPolicy={kind => void links.openUrl(getLegalUrl(kind, locale)).catch(() => {})}
          />
        </KeyboardAvoidingView>
      </SafeAreaView>
    </View>
  )
}

const styles = StyleSheet.create({
  screen: {flex: 1, backgroundColor: palettes.light.cream},
  picture: {position: 'absolute', top: 0, left: 0, width: '100%', height: '100%'},
  fill: {flex: 1},
  page: {flexGrow: 1, justifyContent: 'center', paddingHorizontal: 20, paddingVertical: 16},
  pageDesktop: {flexDirection: 'row', alignItems: 'center', gap: 48, paddingHorizontal: 48},
  brandDesktop: {flexShrink: 1, maxWidth: DESKTOP_BRAND_SIZE},
  divider: {width: 1, height: 360, backgroundColor: palettes.light.border},
  block: {width: '100%', maxWidth: 400, alignSelf: 'center'},
  // The provider buttons may overlap the orb; the labels of a form would be illegible on it.
  blockOverOrb: {marginTop: -40},
  blockUnderOrb: {marginTop: 8},
  blockDesktop: {flexShrink: 1},
})
