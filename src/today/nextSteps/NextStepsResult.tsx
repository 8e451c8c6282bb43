import RotateCw from 'lucide-react-native/icons/rotate-cw'
import {StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {TaskCardOverlayProvider} from '@/tasks/card/TaskCardOverlayProvider'
import {TaskListCard} from '@/tasks/card/TaskListCard'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {todayAiCopy} from '../aiCopy'
import {
  chosenWorkspace,
  type NextStepsFinderState,
  selectedSteps,
  type NextStepsFinder,
} from './nextStepsFinder'
import {NextStepActionButton} from './NextStepActionButton'
import {toSuggestedTask} from './steps'

interface NextStepsResultProps {
  finder: NextStepsFinder
  state: NextStepsFinderState
  workspaces: readonly Workspace[]
}

const nothing = () => {}
/** Suggested tasks can only be selected, not edited. */
const READ_ONLY = {
  readOnly: true,
  variant: 'aiSuggestion',
  onToggleTask: nothing,
  onDeleteTask: nothing,
  onUpdateTaskDate: nothing,
  onUpdateTaskWorkspace: nothing,
  onUpdateTaskPriority: nothing,
} as const

export function NextStepsResult({finder, state, workspaces}: NextStepsResultProps) {
  const themed = useThemedStyles(resultStyles)
  const {steps, selectedIds, addingTarget} = state
  const texts = todayAiCopy.nextSteps
  const chosen = chosenWorkspace(state, workspaces)
  const selectedCount = selectedSteps(state).length
  const isAdding = addingTarget !== null
  return (
    <>
      <View style={styles.heading}>
        <Text accessibilityRole="header" style={themed.title}>
          {texts.chooseSteps}
        </Text>
        <Text style={themed.count}>{texts.selectedOf(selectedCount, steps.length)}</Text>
      </View>
      <TaskCardOverlayProvider>
        <View style={styles.steps}>
          {steps.map(step => (
            <TaskListCard
              key={step.id}
              {...READ_ONLY}
              task={toSuggestedTask(step, chosen, workspaces)}
              workspaces={workspaces}
              aiSuggestionSelected={selectedIds.includes(step.id)}
              onToggleAiSuggestion={() => finder.toggleStep(step.id)}
            />
          ))}
        </View>
      </TaskCardOverlayProvider>
      <View style={styles.buttons}>
        <NextStepActionButton
          primary
          label={texts.addToToday}
          loading={addingTarget === 'today'}
          disabled={isAdding || selectedCount === 0}
          onPress={() => void finder.addSelectedSteps('today')}
        />
        <NextStepActionButton
          label={texts.addToProject}
          loading={addingTarget === 'workspace'}
          disabled={isAdding || selectedCount === 0}
          onPress={() => void finder.addSelectedSteps('workspace')}
        />
        <NextStepActionButton
          label={texts.otherOptions}
          icon={RotateCw}
          disabled={isAdding}
          onPress={() => void finder.requestNextStep('regenerate')}
        />
      </View>
    </>
  )
}

const styles = StyleSheet.create({
  heading: {flexDirection: 'row', alignItems: 'baseline', justifyContent: 'space-between', gap: 12},
  steps: {gap: 10},
  buttons: {gap: 10},
})

const resultStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {flexShrink: 1, fontSize: 16, lineHeight: 21, fontWeight: '600', color: colors.ink},
    count: {fontSize: 13, lineHeight: 18, color: colors.muted},
  })
