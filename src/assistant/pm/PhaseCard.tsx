import {StyleSheet, View} from 'react-native'
import type {WorkspacePhase} from '@/data/types'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {pmCopy} from './copy'
import {
  currentPhaseIndex,
  getPhaseProgress,
  knownStatus,
  type PhaseProgress,
  type ShownAssessment,
  STATUS_TONES,
} from './assessment'
import {Route, VerticalRoute} from './PhaseRoutes'

/**
 * More phases than this don't fit side by side. With large text, they are always listed vertically.
 */
const MAX_HORIZONTAL_PHASES = 4

interface PhaseCardProps {
  assessment: ShownAssessment
  phases: readonly WorkspacePhase[]
}

/** Shows a project's current phase and its progress. */
export function PhaseCard({assessment, phases}: PhaseCardProps) {
  const themed = useThemedStyles(cardStyles)
  const colors = useColors()
  const isLarge = useLargeText()
  const {currentPhase, status} = assessment
  if (!currentPhase && phases.length === 0) return null
  const progress = getPhaseProgress(currentPhase)
  const tone = knownStatus(status)
  const PhaseRoute = phases.length > MAX_HORIZONTAL_PHASES || isLarge ? VerticalRoute : Route
  return (
    <View style={themed.card}>
      <View style={styles.head}>
        <Text accessibilityRole="header" style={themed.title}>
          {currentPhase?.title || phases[0]?.title || pmCopy.noPhase}
        </Text>
        {progress && (
          <View style={styles.figures}>
            <Text style={themed.percent}>{`${progress.percent}%`}</Text>
            {progress.phasePosition && (
              <Text style={themed.label}>
                {pmCopy.phaseOf(progress.phasePosition.position, progress.phasePosition.total)}
              </Text>
            )}
          </View>
        )}
      </View>
      {progress && <ProgressBar {...progress} />}
      <PhaseRoute phases={phases} currentIndex={currentPhaseIndex(phases, currentPhase)} />
      {currentPhase?.note && (
        <View style={themed.note}>
          <View
            style={[
              styles.dot,
              {backgroundColor: tone ? colors[STATUS_TONES[tone]] : colors.border},
            ]}
          />
          <Text style={themed.noteText}>{currentPhase.note}</Text>
        </View>
      )}
    </View>
  )
}

function ProgressBar({percent, label}: PhaseProgress) {
  const themed = useThemedStyles(cardStyles)
  return (
    <View style={styles.progress}>
      <Text style={themed.label}>{label}</Text>
      <View
        accessible
        role="progressbar"
        aria-label={`${label}: ${percent}%`}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent}
        style={themed.track}
      >
        <View style={[themed.fill, {width: `${percent}%`}]} />
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  head: {flexDirection: 'row', alignItems: 'flex-start', gap: 12},
  figures: {alignItems: 'flex-end'},
  progress: {gap: 6},
  dot: {width: 8, height: 8, marginTop: 5, borderRadius: 4},
})

const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      gap: 14,
      padding: 16,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    title: {flex: 1, fontSize: 17, lineHeight: 23, fontWeight: '600', color: colors.ink},
    percent: {fontSize: 17, lineHeight: 23, fontWeight: '600', color: colors.amber},
    label: {fontSize: 12, lineHeight: 16, color: colors.muted},
    track: {height: 8, borderRadius: 4, overflow: 'hidden', backgroundColor: colors.amberSoft},
    fill: {height: 8, borderRadius: 4, backgroundColor: colors.amber},
    note: {
      paddingTop: 12,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
      flexDirection: 'row',
      gap: 8,
    },
    noteText: {flex: 1, fontSize: 13, lineHeight: 18, color: colors.text},
  })
