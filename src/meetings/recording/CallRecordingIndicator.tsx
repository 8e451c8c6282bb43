import {useEffect, useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {systemCopy} from '@/i18n/systemCopy'
import {padToTwoDigits} from '@/i18n/units'
import {announce} from '@/platform/announce'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {
  createInitialTandeoWaveformBars,
  getNativeCallRecordingMeteringTarget,
  getNextTandeoWaveformBars,
} from '@/voice/realtime/levels'
import {SmartCaptureWaveform} from '@/voice/SmartCaptureWaveform'
import type {CallRecorder} from './callRecorder'

interface CallRecordingIndicatorProps {
  level: CallRecorder['level']
  startedAt: number
  onRequestStop: () => void
}

const BARS = 16

/** Returns for example "05:09", or "1:05:09" after an hour. */
function formatElapsed(milliseconds: number): string {
  const total = Math.max(0, Math.floor(milliseconds / 1000))
  const rest = `${padToTwoDigits(Math.floor(total / 60) % 60)}:${padToTwoDigits(total % 60)}`
  return total >= 3600 ? `${Math.floor(total / 3600)}:${rest}` : rest
}

/** Shown on every screen while recording, with a button to finish. */
export function CallRecordingIndicator({
  level,
  startedAt,
  onRequestStop,
}: CallRecordingIndicatorProps) {
  const colors = useColors()
  const insets = useSafeAreaInsets()
  const {recording, finish} = systemCopy.callIndicator
  const [bars, setBars] = useState(createInitialTandeoWaveformBars)
  const [now, setNow] = useState(Date.now)
  useEffect(
    () =>
      level.subscribe(() => {
        const target = getNativeCallRecordingMeteringTarget(level.get() ?? NaN)
        setBars(current => getNextTandeoWaveformBars(current, target))
      }),
    [level],
  )
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  useEffect(() => announce(systemCopy.callIndicator.recording), [])
  return (
    <View
      style={[
        styles.layer,
        {paddingTop: insets.top + 4, paddingLeft: insets.left, paddingRight: insets.right},
      ]}
    >
      <View style={[styles.capsule, {backgroundColor: colors.cream, borderColor: colors.border}]}>
        <View accessible role="img" accessibilityLabel={recording} style={styles.sound}>
          <View style={styles.dot} />
          <View style={styles.waveform}>
            <SmartCaptureWaveform bars={bars} barCount={BARS} barWidth={1.5} gap={1} />
          </View>
        </View>
        <Text style={[styles.time, {color: colors.ink}]}>{formatElapsed(now - startedAt)}</Text>
        <Pressable
          role="button"
          accessibilityLabel={finish}
          hitSlop={7}
          onPress={onRequestStop}
          style={styles.stop}
        >
          <View style={styles.square} />
        </Pressable>
      </View>
    </View>
  )
}

const RED = '#D64545'
const styles = StyleSheet.create({
  layer: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    alignItems: 'center',
    pointerEvents: 'box-none',
  },
  capsule: {
    // With large fonts, times over an hour need more width.
    minWidth: 164,
    height: 40,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 6,
    paddingLeft: 12,
    paddingRight: 4,
    borderWidth: 1,
    borderRadius: 20,
    boxShadow: '0 4px 14px rgba(0, 0, 0, 0.14)',
  },
  sound: {flexDirection: 'row', alignItems: 'center', gap: 7},
  dot: {width: 8, height: 8, borderRadius: 4, backgroundColor: RED},
  waveform: {width: 39, height: 28, justifyContent: 'center', overflow: 'hidden'},
  time: {fontSize: 13, fontWeight: '600', fontVariant: ['tabular-nums']},
  stop: {
    width: 30,
    height: 30,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 15,
    backgroundColor: RED,
  },
  square: {width: 10, height: 10, borderRadius: 2, backgroundColor: '#ffffff'},
})
