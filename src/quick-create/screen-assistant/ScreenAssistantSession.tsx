import X from 'lucide-react-native/icons/x'
import {useEffect, useState} from 'react'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {AIIconMini} from '@/ui/marks/AIIconMini'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {formatRecordingTime} from '@/voice/capture/drafts'
import {screenAssistantCopy} from './copy'
import {describeActivity} from './liveActivity'
import {ScreenBroadcastPicker} from './ScreenBroadcastPicker'
import type {ScreenAssistantSessionState} from './state'
import {type ScreenSessionOptions, useScreenAssistantSession} from './useScreenAssistantSession'

interface ScreenAssistantSessionProps extends ScreenSessionOptions {
  /** Called when the session has ended and the row can be removed. */
  onFinished: () => void
}

/**
 * Status row of a screen assistant session, in which the model sees the screen and hears the user.
 */
export function ScreenAssistantSession({onFinished, ...options}: ScreenAssistantSessionProps) {
  const styles = useThemedStyles(sessionStyles)
  const colors = useColors()
  const {t} = useTranslation()
  const {session, openRequest, hasNoLiveActivity, stop} = useScreenAssistantSession(options)
  const {phase, broadcastStarted} = session
  const isPending = phase === 'preparing' || (phase === 'awaitingBroadcast' && !broadcastStarted)
  return (
    <View testID="screen-assistant-session" style={styles.row}>
      <ScreenBroadcastPicker openRequest={openRequest} />
      <AIIconMini size={28} />
      <View style={styles.texts} accessibilityLiveRegion="polite">
        <View style={styles.head}>
          {broadcastStarted && (
            <View role="img" aria-label={screenAssistantCopy.live} style={styles.dot} />
          )}
          <TruncatedText
            numberOfLines={2}
            style={[styles.primary, phase === 'error' && styles.error]}
          >
            {describePhase(session)}
          </TruncatedText>
        </View>
        {phase === 'active' && (
          <TruncatedText numberOfLines={1} style={styles.activity}>
            {describeActivity(session.activity, options.draftCount)}
          </TruncatedText>
        )}
        {hasNoLiveActivity && (
          <TruncatedText numberOfLines={2} style={styles.warning}>
            {screenAssistantCopy.liveActivityUnavailable}
          </TruncatedText>
        )}
      </View>
      {isPending ? (
        <ActivityIndicator size="small" color={colors.amber} />
      ) : phase === 'error' ? (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t('common.close')}
          hitSlop={8}
          onPress={onFinished}
          style={({pressed}) => [styles.close, pressed && styles.pressed]}
        >
          <X size={20} color={colors.ink} />
        </Pressable>
      ) : (
        <View style={styles.controls}>
          {session.sharingStartedAtMs !== null && <LivePill since={session.sharingStartedAtMs} />}
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={screenAssistantCopy.stop}
            onPress={() => void stop().then(onFinished)}
            style={({pressed}) => [styles.stop, pressed && styles.pressed]}
          >
            <View style={styles.stopMark} />
            <Text style={styles.stopLabel}>{screenAssistantCopy.stop}</Text>
          </Pressable>
        </View>
      )}
    </View>
  )
}

function describePhase({phase, broadcastStarted, error}: ScreenAssistantSessionState): string {
  const {awaitingBroadcast, screenSharing, sessionError} = screenAssistantCopy
  if (phase === 'error') return error ?? sessionError
  if (phase === 'active') return broadcastStarted ? screenSharing : awaitingBroadcast
  return screenAssistantCopy[phase]
}

/** Shows how long the screen has been shared. */
function LivePill({since}: {since: number}) {
  const styles = useThemedStyles(sessionStyles)
  const [seconds, setSeconds] = useState(0)
  useEffect(() => {
    const count = () => setSeconds(Math.max(0, Math.floor((Date.now() - since) / 1000)))
    count()
    const timer = setInterval(count, 1000)
    return () => clearInterval(timer)
  }, [since])
  const time = formatRecordingTime(seconds)
  const {live} = screenAssistantCopy
  return (
    <View accessible aria-label={`${live}, ${time}`} style={styles.pill}>
      <View style={styles.dot} />
      <Text style={styles.pillLabel}>{`${live} · ${time}`}</Text>
    </View>
  )
}

const sessionStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      padding: 12,
      borderRadius: 18,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      backgroundColor: colors.cream,
    },
    texts: {flex: 1, minWidth: 0, gap: 2},
    head: {flexDirection: 'row', alignItems: 'center', gap: 6},
    dot: {width: 8, height: 8, borderRadius: 4, backgroundColor: colors.green},
    primary: {flexShrink: 1, fontSize: 13, fontWeight: '600', color: colors.ink},
    error: {color: colors.rose},
    activity: {fontSize: 12, color: colors.muted},
    warning: {fontSize: 12, color: colors.amber},
    controls: {alignItems: 'flex-end', gap: 6},
    pill: {
      paddingHorizontal: 8,
      paddingVertical: 3,
      borderRadius: 999,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 5,
      backgroundColor: colors.greenSoft,
    },
    pillLabel: {
      fontSize: 11,
      fontWeight: '600',
      fontVariant: ['tabular-nums'],
      color: colors.green,
    },
    close: {width: 36, height: 36, alignItems: 'center', justifyContent: 'center'},
    stop: {
      minHeight: 36,
      paddingHorizontal: 12,
      borderRadius: 12,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 8,
      backgroundColor: colors.surface,
    },
    stopMark: {width: 10, height: 10, borderRadius: 2, backgroundColor: colors.rose},
    stopLabel: {fontSize: 13, fontWeight: '600', color: colors.ink},
    pressed: {opacity: 0.72},
  })
