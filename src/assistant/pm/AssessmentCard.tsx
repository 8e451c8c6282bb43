import {Pressable, StyleSheet, View} from 'react-native'
import {TandeoOrbLoader} from '@/ui/loaders/TandeoOrbLoader'
import {AIIcon} from '@/ui/marks/AIIcon'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {knownStatus, type ShownAssessment, STATUS_TONES} from './assessment'
import {pmCopy} from './copy'
import {ExpandableText} from './ExpandableText'

interface AssessmentCardProps {
  assessment: ShownAssessment
  isRefreshing: boolean
  error: string | null
  onRetry: () => void
}

/** Shows the assessment of a project: its status, a headline and an explanation. */
export function AssessmentCard({assessment, isRefreshing, error, onRetry}: AssessmentCardProps) {
  const themed = useThemedStyles(cardStyles)
  const colors = useColors()
  const {headline, explanation} = assessment
  const status = knownStatus(assessment.status)
  return (
    <View style={themed.card}>
      {isRefreshing && (
        <View
          accessible
          role="progressbar"
          aria-busy
          aria-label={pmCopy.opinionRefreshing}
          style={themed.banner}
        >
          <TandeoOrbLoader accessible={false} size={28} />
          <View style={styles.words}>
            <Text style={themed.bannerTitle}>{pmCopy.opinionRefreshing}</Text>
            <Text style={themed.label}>{pmCopy.opinionRefreshingText}</Text>
          </View>
        </View>
      )}
      <View style={styles.status}>
        <AIIcon size={30} />
        <View style={styles.words}>
          <Text style={themed.label}>{pmCopy.projectStatus}</Text>
          {status && (
            <View style={[styles.pill, {backgroundColor: colors[STATUS_TONES[status]]}]}>
              <Text style={themed.pillText}>{pmCopy.statuses[status]}</Text>
            </View>
          )}
        </View>
      </View>
      {Boolean(headline) && (
        <Text accessibilityRole="header" style={themed.headline}>
          {headline}
        </Text>
      )}
      {explanation && <ExpandableText key={explanation} text={explanation} />}
      {error && (
        <View role="alert" style={themed.error}>
          <Text style={themed.errorText}>{error}</Text>
          <Pressable
            accessibilityRole="button"
            hitSlop={12}
            onPress={onRetry}
            style={({pressed}) => pressed && styles.pressed}
          >
            <Text style={themed.retry}>{pmCopy.retry}</Text>
          </Pressable>
        </View>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  words: {flex: 1, minWidth: 0, gap: 3},
  status: {flexDirection: 'row', alignItems: 'center', gap: 10},
  pill: {alignSelf: 'flex-start', paddingHorizontal: 10, paddingVertical: 3, borderRadius: 999},
  pressed: {opacity: 0.72},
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
    banner: {
      padding: 10,
      borderRadius: radii.md,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
      backgroundColor: colors.cream,
    },
    bannerTitle: {fontSize: 13, lineHeight: 18, fontWeight: '600', color: colors.ink},
    label: {fontSize: 12, lineHeight: 16, color: colors.muted},
    // Light on the strong status colours of light mode, dark on the pale ones of dark mode.
    pillText: {fontSize: 12, lineHeight: 16, fontWeight: '600', color: colors.surface},
    headline: {fontSize: 21, lineHeight: 27, fontWeight: '600', color: colors.ink},
    error: {
      paddingTop: 12,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
    },
    errorText: {flex: 1, fontSize: 13, lineHeight: 18, color: colors.rose},
    retry: {fontSize: 13, lineHeight: 18, fontWeight: '600', color: colors.ink},
  })
