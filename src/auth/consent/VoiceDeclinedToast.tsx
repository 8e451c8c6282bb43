import {useEffect, useEffectEvent} from 'react'
import {StyleSheet, View} from 'react-native'
import Animated from 'react-native-reanimated'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {useTranslation} from '@/i18n/i18n'
import {systemClock} from '@/platform/clock'
import {Text} from '@/ui/Text'
import {type CardShadow, radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useToastEnterStyle} from '@/ui/useToastEnterStyle'
import {aiVoiceConsentCopyFor} from './voiceConsentCopy'

const LIFETIME_MS = 5_000

/** Says that nothing was sent, and where to allow it later. */
export function VoiceDeclinedToast({onHide}: {onHide: () => void}) {
  const {language} = useTranslation()
  const styles = useThemedStyles(toastStyles)
  const insets = useSafeAreaInsets()
  const enterStyle = useToastEnterStyle()
  const hide = useEffectEvent(onHide)

  useEffect(() => {
    const timer = systemClock.setTimeout(() => hide(), LIFETIME_MS)
    return () => systemClock.clearTimeout(timer)
  }, [])

  return (
    <View style={[styles.overlay, {paddingBottom: 68 + Math.max(insets.bottom, 8)}]}>
      <Animated.View
        testID="ai-voice-consent-declined-toast"
        aria-live="polite"
        style={[styles.toast, enterStyle]}
      >
        <Text style={styles.message}>{aiVoiceConsentCopyFor(language).declinedToast}</Text>
      </Animated.View>
    </View>
  )
}

const toastStyles = (colors: ThemePalette, shadow: CardShadow) =>
  StyleSheet.create({
    overlay: {
      ...StyleSheet.absoluteFill,
      pointerEvents: 'none',
      zIndex: 10_000,
      elevation: 10_000,
      alignItems: 'center',
      justifyContent: 'flex-end',
      paddingHorizontal: 12,
    },
    toast: {
      width: '100%',
      maxWidth: 560,
      paddingHorizontal: 16,
      paddingVertical: 12,
      borderRadius: radii.lg,
      backgroundColor: colors.selectedFill,
      ...shadow,
    },
    message: {fontSize: 14, lineHeight: 19, color: colors.selectedInk},
  })
