import Calendar from 'lucide-react-native/icons/calendar'
import ChevronDown from 'lucide-react-native/icons/chevron-down'
import {StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {formatDate} from '@/i18n/dates'
import {useToday} from '@/i18n/useToday'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {todayCopy} from '../copy'
import {type DayPlanVariant, getMovedTaskTitle, getPlanStats} from './dayPlan'
import {getPlanModeTexts} from './modes'
import type {Planner, PlannerState} from './planner'
import {planCardStyles} from './planCardStyles'
import {PlanTaskSections} from './PlanTaskSections'

interface PlanPreviewProps {
  planner: Planner
  state: PlannerState
  variant: DayPlanVariant
  workspaces: readonly Workspace[]
}

/** Shows the draft plan, which has no effect until it is applied. */
export function PlanPreview({planner, state, variant, workspaces}: PlanPreviewProps) {
  const card = useThemedStyles(planCardStyles)
  const themed = useThemedStyles(previewStyles)
  const colors = useColors()
  const today = useToday()
  const {planSheet} = todayCopy
  const project = workspaces.find(({id}) => id === state.workspaceId)
  const madeIn = planSheet.builtInMode(getPlanModeTexts(state.mode).title)
  const moved = state.draft?.movedTasks ?? []
  return (
    <>
      <View style={card.card}>
        <View style={styles.head}>
          <View style={[styles.words, styles.beside]}>
            <Text accessibilityRole="header" style={card.title}>
              {planSheet.yourPlanTitle}
            </Text>
            <Text style={card.text}>{project ? `${madeIn} · ${project.name}` : madeIn}</Text>
          </View>
          <View style={themed.date}>
            <Calendar size={14} color={colors.muted} />
            <Text style={themed.dateText}>
              {formatDate(today, {weekday: 'short', day: 'numeric', month: 'long'})}
            </Text>
          </View>
        </View>
        <View style={styles.words}>
          <Text style={card.headline}>{variant.headline}</Text>
          <Text style={card.text}>{getPlanStats(variant)}</Text>
        </View>
        <PlanTaskSections groups={variant} />
        {moved.length > 0 && (
          <View style={styles.moved}>
            <Text accessibilityRole="header" style={themed.heading}>
              {planSheet.movedToTomorrow(moved.length)}
            </Text>
            {moved.map((entry, place) => (
              <View key={place} style={styles.movedTask}>
                <TruncatedText numberOfLines={1} style={themed.movedTitle}>
                  {getMovedTaskTitle(entry)}
                </TruncatedText>
                <ChevronDown size={16} color={colors.faint} />
              </View>
            ))}
          </View>
        )}
      </View>
      <View style={styles.buttons}>
        <PrimaryButton
          label={state.isApplying ? planSheet.applying : planSheet.apply}
          loading={state.isApplying}
          onPress={() => void planner.applyPlan()}
        />
        <View style={styles.pair}>
          <PrimaryButton
            variant="outline"
            label={planSheet.configure}
            onPress={planner.configure}
            style={styles.half}
          />
          <PrimaryButton
            variant="outline"
            label={planSheet.rebuild}
            onPress={() => void planner.generatePlan()}
            style={styles.half}
          />
        </View>
      </View>
    </>
  )
}

const styles = StyleSheet.create({
  head: {flexDirection: 'row', alignItems: 'flex-start', gap: 10},
  words: {gap: 3},
  beside: {flex: 1, minWidth: 0},
  moved: {gap: 8},
  movedTask: {flexDirection: 'row', alignItems: 'center', gap: 8},
  buttons: {gap: 10},
  pair: {flexDirection: 'row', gap: 10},
  half: {flex: 1},
})

const previewStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    date: {
      minHeight: 30,
      paddingHorizontal: 10,
      borderRadius: 999,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 6,
      backgroundColor: colors.cream,
    },
    dateText: {fontSize: 12, lineHeight: 16, fontWeight: '500', color: colors.text},
    heading: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    movedTitle: {flex: 1, fontSize: 14, lineHeight: 19, color: colors.muted},
  })
