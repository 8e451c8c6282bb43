import {StyleSheet, View} from 'react-native'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {todayCopy} from '../copy'
import type {DayPlanTaskEntry, DayPlanTaskGroups} from './dayPlan'

/** Lists a plan's tasks in three sections: first, next and to sort out. */
export function PlanTaskSections({groups}: {groups: DayPlanTaskGroups}) {
  const {sectionFirst, sectionNext, sectionUnclear} = todayCopy.planSheet
  return (
    <>
      <PlanTaskSection title={sectionFirst} tone="amber" entries={groups.primaryTasks} />
      <PlanTaskSection title={sectionNext} tone="green" entries={groups.secondaryTasks} />
      <PlanTaskSection title={sectionUnclear} tone="faint" entries={groups.unclearTasks} />
    </>
  )
}

interface PlanTaskSectionProps {
  title: string
  tone: 'amber' | 'green' | 'faint'
  entries: readonly DayPlanTaskEntry[]
}

function PlanTaskSection({title, tone, entries}: PlanTaskSectionProps) {
  const themed = useThemedStyles(sectionStyles)
  if (entries.length === 0) return null
  return (
    <View style={styles.section}>
      <Text accessibilityRole="header" style={themed.heading}>
        {title}
      </Text>
      {entries.map(({id, title: task, reason}, place) => (
        // The same task can appear twice, so the ID alone is no unique key.
        <View key={`${place} ${id}`} style={styles.entry}>
          <View style={[styles.dot, themed[tone]]} />
          <View style={styles.words}>
            <TruncatedText numberOfLines={2} style={themed.task}>
              {task}
            </TruncatedText>
            {reason && (
              <TruncatedText numberOfLines={2} style={themed.reason}>
                {reason}
              </TruncatedText>
            )}
          </View>
        </View>
      ))}
    </View>
  )
}

const styles = StyleSheet.create({
  section: {gap: 10},
  entry: {flexDirection: 'row', gap: 10},
  dot: {width: 8, height: 8, marginTop: 6, borderRadius: 4},
  words: {flex: 1, minWidth: 0, gap: 1},
})

const sectionStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    amber: {backgroundColor: colors.amber},
    green: {backgroundColor: colors.green},
    faint: {backgroundColor: colors.faint},
    task: {fontSize: 15, lineHeight: 20, color: colors.ink},
    reason: {fontSize: 13, lineHeight: 18, color: colors.muted},
  })
