import {useLocalSearchParams, useRouter} from 'expo-router'
import {useEffect, useState} from 'react'
import {ActivityIndicator, Image, Pressable, StyleSheet, View} from 'react-native'
import {systemCopy} from '@/i18n/systemCopy'
import {firstRouteParam} from '@/platform/routeParameter'
import {Button} from '@/ui/kit/Button'
import {Text} from '@/ui/Text'
import {palettes} from '@/ui/theme/palettes'
import {getUserFacingMessage} from '../api/errors'
import {useAuth} from '../AuthProvider'
import {getConfirmationErrorStatus, type ConfirmationStatus} from './confirmation'

const colors = palettes.light
/** How long the success message is shown before the app opens. */
const SUCCESS_MS = 1400

/** Opened by the link in the verification email. */
export function VerifyEmailScreen() {
  const token = firstRouteParam(useLocalSearchParams().token)
  const {confirmEmail} = useAuth()
  const router = useRouter()
  const [status, setStatus] = useState<ConfirmationStatus>('loading')
  const [reason, setReason] = useState('')

  useEffect(() => {
    if (!token) {
      setStatus('invalid')
      return
    }
    let isCurrent = true
    let timer: ReturnType<typeof setTimeout> | undefined
    setStatus('loading')
    confirmEmail(token).then(
      () => {
        if (!isCurrent) return
        setStatus('success')
        timer = setTimeout(() => router.replace('/'), SUCCESS_MS)
      },
      (error: unknown) => {
        if (!isCurrent) return
        setStatus(getConfirmationErrorStatus(error))
        setReason(getUserFacingMessage(error, ''))
      },
    )
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [token, confirmEmail, router])

  const copy = systemCopy.verifyEmail
  const [title, text] = {
    loading: [copy.verifyingTitle, copy.verifyingText],
    success: [copy.successTitle, copy.successText],
    invalid: [copy.invalidTitle, copy.invalidText],
    already: [copy.alreadyTitle, copy.alreadyText],
    error: [copy.errorTitle, reason || copy.errorText],
  }[status]
  return (
    <View style={styles.screen}>
      <Image
        source={require('../../../assets/images/auth-bg-mobile.png') as number}
        resizeMode="stretch"
        style={styles.picture}
        accessible={false}
      />
      <View accessibilityLiveRegion="polite" style={styles.column}>
        {status === 'loading' ? <ActivityIndicator size="large" color={colors.muted} /> : null}
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
        <Text style={styles.text}>{text}</Text>
        {status === 'success' ? (
          <Button
            label={copy.openApp}
            ink={colors.selectedInk}
            onPress={() => router.replace('/')}
            labelStyle={styles.buttonLabel}
            style={styles.button}
          />
        ) : status === 'loading' ? null : (
          <Pressable role="link" hitSlop={12} onPress={() => router.replace('/auth')}>
            <Text style={styles.link}>{copy.backToLogin}</Text>
          </Pressable>
        )}
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  screen: {flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.cream},
  picture: {position: 'absolute', top: 0, left: 0, width: '100%', height: '100%'},
  column: {width: '100%', maxWidth: 430, alignItems: 'center', gap: 12, padding: 24},
  title: {
    fontFamily: 'PlushTrialMedium',
    fontSize: 26,
    lineHeight: 34,
    textAlign: 'center',
    color: colors.ink,
  },
  text: {fontSize: 16, lineHeight: 23, textAlign: 'center', color: colors.muted},
  button: {
    minWidth: 220,
    minHeight: 52,
    marginTop: 12,
    paddingHorizontal: 28,
    borderRadius: 26,
    backgroundColor: colors.selectedFill,
  },
  buttonLabel: {fontSize: 16},
  link: {
    marginTop: 8,
    fontSize: 15,
    fontWeight: '600',
    color: colors.ink,
    textDecorationLine: 'underline',
  },
})
