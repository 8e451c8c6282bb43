import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import type {CalendarEvent} from '@/data/types'
import {systemCopy} from '@/i18n/systemCopy'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Sheet} from '@/ui/Sheet'
import {AnimatedChevron} from '@/ui/kit/AnimatedChevron'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import type {CallPreparation} from './callPreparation'
import {useCallPreparation} from './useCallPreparation'

interface EventPreparationSheetProps {
  visible: boolean
  event: CalendarEvent
  onClose: () => void
}

const SNAP_POINTS = ['62%']

/** Shows an AI briefing for an upcoming call: topics, questions and decisions. */
export function EventPreparationSheet({visible, event, onClose}: EventPreparationSheetProps) {
  const {state, isExpanded, setExpanded, retry} = useCallPreparation(visible, event.id)
  return (
    <Sheet
      visible={visible}
      title={event.title.trim() || systemCopy.eventPrep.call}
      snapPoints={SNAP_POINTS}
      fillSnapPoint
      contentPaddingBottom="compact"
      onClose={onClose}
    >
      {state.status === 'loading' && <Preparing />}
      {state.status === 'error' && (
        <Failure message={state.message} onRetry={retry} onCancel={onClose} />
      )}
      {state.status === 'ready' && (
        <Result
          preparation={state.preparation}
          isExpanded={isExpanded}
          onToggle={() => setExpanded(!isExpanded)}
        />
      )}
    </Sheet>
  )
}

function Preparing() {
  const styles = useThemedStyles(preparationStyles)
  const {muted} = useColors()
  const {preparing, preparingA11y} = systemCopy.eventPrep
  return (
    <View accessible aria-live="polite" accessibilityLabel={preparingA11y} style={styles.state}>
      <ActivityIndicator size="large" color={muted} />
      <Text style={styles.hint}>{preparing}</Text>
    </View>
  )
}

interface FailureProps {
  message: string
  onRetry: () => void
  onCancel: () => void
}

function Failure({message, onRetry, onCancel}: FailureProps) {
  const styles = useThemedStyles(preparationStyles)
  const copy = systemCopy.eventPrep
  return (
    <View style={styles.state}>
      <Text role="alert" style={styles.message}>
        {message}
      </Text>
      <View style={styles.buttons}>
        <PrimaryButton
          label={copy.retry}
          accessibilityLabel={copy.retryA11y}
          style={styles.button}
          onPress={onRetry}
        />
        <PrimaryButton
          variant="soft"
          label={copy.cancel}
          accessibilityLabel={copy.cancelA11y}
          style={styles.button}
          onPress={onCancel}
        />
      </View>
    </View>
  )
}

interface ResultProps {
  preparation: CallPreparation
  isExpanded: boolean
  onToggle: () => void
}

function Result({preparation, isExpanded, onToggle}: ResultProps) {
  const styles = useThemedStyles(preparationStyles)
  const {muted} = useColors()
  const copy = systemCopy.eventPrep
  const {brief, discussionPoints, questions, expectedDecisions} = preparation
  const hasDetails = [discussionPoints, questions, expectedDecisions].some(list => list.length > 0)
  return (
    <View style={styles.result}>
      <View style={styles.card}>
        <Text accessibilityRole="header" style={styles.heading}>
          {copy.briefly}
        </Text>
        <Text selectable style={styles.text}>
          {brief}
        </Text>
      </View>
      {hasDetails && (
        <Pressable
          role="button"
          aria-expanded={isExpanded}
          accessibilityLabel={isExpanded ? copy.hideDetailsA11y : copy.showDetailsA11y}
          onPress={onToggle}
          style={({pressed}) => [styles.toggle, pressed && styles.pressed]}
        >
          <Text style={styles.toggleLabel}>{isExpanded ? copy.hideDetails : copy.showDetails}</Text>
          <AnimatedChevron
            expanded={isExpanded}
            collapsedDeg={0}
            expandedDeg={180}
            size={16}
            color={muted}
          />
        </Pressable>
      )}
      {hasDetails && isExpanded && (
        <View style={styles.details}>
          <PreparationList title={copy.discussionPoints} items={discussionPoints} />
          <PreparationList title={copy.questions} items={questions} />
          <PreparationList title={copy.expectedDecisions} items={expectedDecisions} />
        </View>
      )}
    </View>
  )
}

function PreparationList({title, items}: {title: string; items: readonly string[]}) {
  const styles = useThemedStyles(preparationStyles)
  if (items.length === 0) return null
  return (
    <View style={styles.list}>
      <Text accessibilityRole="header" style={styles.heading}>
        {title}
      </Text>
      {items.map((item, place) => (
        <View key={place} style={styles.row}>
          <Text style={styles.text}>•</Text>
          <Text selectable style={[styles.text, styles.item]}>
            {item}
          </Text>
        </View>
      ))}
    </View>
  )
}

const preparationStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    state: {paddingVertical: 48, alignItems: 'center', gap: 18},
    hint: {fontSize: 15, lineHeight: 21, color: colors.muted},
    message: {fontSize: 15, lineHeight: 22, textAlign: 'center', color: colors.text},
    buttons: {alignSelf: 'stretch', flexDirection: 'row', gap: 10},
    button: {flex: 1},
    result: {gap: 12, paddingBottom: 8},
    card: {
      padding: 16,
      gap: 6,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    heading: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    text: {fontSize: 15, lineHeight: 22, color: colors.text},
    toggle: {
      minHeight: 44,
      alignSelf: 'center',
      paddingHorizontal: 16,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 6,
    },
    pressed: {opacity: 0.72},
    toggleLabel: {fontSize: 14, lineHeight: 19, fontWeight: '500', color: colors.muted},
    details: {
      paddingTop: 16,
      gap: 18,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
    },
    list: {gap: 6},
    row: {flexDirection: 'row', gap: 8},
    item: {flex: 1},
  })
