import {Platform, StyleSheet, useWindowDimensions, View} from 'react-native'
import {AIIconMini} from '@/ui/marks/AIIconMini'
import {Text} from '@/ui/Text'
import {TUTORIAL_ACCENT} from './tutorial/accent'

const tooltipWidth = (windowWidth: number) => Math.min(224, Math.max(160, windowWidth - 32))

export interface CoachmarkOverlayProps {
  label: string
  placement: 'above' | 'below'
  testID: string
  visible: boolean
}

export function CoachmarkOverlay({label, placement, testID, visible}: CoachmarkOverlayProps) {
  const width = tooltipWidth(useWindowDimensions().width)
  if (!visible) return null
  return (
    <View testID={`${testID}-highlight`} style={styles.overlay}>
      <View style={styles.ring} />
      <View
        testID={testID}
        style={[styles.tooltip, {width}, placement === 'above' ? styles.above : styles.below]}
      >
        <AIIconMini size={15} color={TUTORIAL_ACCENT} />
        <Text style={styles.label}>{label}</Text>
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  overlay: {...StyleSheet.absoluteFill, pointerEvents: 'none'},
  ring: {
    position: 'absolute',
    top: -6,
    right: -6,
    bottom: -6,
    left: -6,
    borderWidth: 2,
    borderRadius: 999,
    borderColor: TUTORIAL_ACCENT,
    backgroundColor: 'rgba(226, 95, 18, 0.08)',
  },
  // Light colours in dark mode, too, for contrast with the screen.
  tooltip: {
    position: 'absolute',
    minHeight: 42,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 12,
    paddingVertical: 10,
    borderWidth: 1,
    borderRadius: 8,
    borderColor: 'rgba(226, 95, 18, 0.2)',
    backgroundColor: '#FFFEFB',
    ...Platform.select({
      web: {boxShadow: '0 8px 18px rgba(0, 0, 0, 0.14)'},
      default: {elevation: 8},
    }),
  },
  above: {bottom: '100%', right: -83, marginBottom: 14},
  below: {top: '100%', right: 0, marginTop: 14},
  label: {
    flex: 1,
    fontSize: 13,
    lineHeight: 17,
    fontWeight: '500',
    color: '#3F372F',
  },
})
