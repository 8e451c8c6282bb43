import {StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {AiSheetCard} from '../aiSheet/AiSheetCard'
import {UserContextField} from '../aiSheet/UserContextField'
import {todayAiCopy} from '../aiCopy'
import type {NextStepsFinderState, NextStepsFinder} from './nextStepsFinder'
import {NextStepContextRow} from './NextStepContextRow'
import {ALL_WORKSPACES} from './steps'

const ALL_COLOR = '#B99062'
const PROJECT_COLOR = '#C8752A'

interface NextStepsInputProps {
  finder: NextStepsFinder
  state: NextStepsFinderState
  workspaces: readonly Workspace[]
}

/** Selects the projects to search and takes the user's wishes. */
export function NextStepsInput({finder, state, workspaces}: NextStepsInputProps) {
  const {nextSteps: texts, nextStepsChips} = todayAiCopy
  if (workspaces.length === 0)
    return <AiSheetCard title={texts.emptyTitle} text={texts.emptyText} />
  return (
    <>
      <View role="radiogroup" aria-label={texts.subtitle} style={styles.contexts}>
        <NextStepContextRow
          title={texts.allProjects}
          description={texts.allProjectsHint}
          color={ALL_COLOR}
          selected={state.context === ALL_WORKSPACES}
          onPress={() => finder.setContext(ALL_WORKSPACES)}
        />
        {workspaces.map(({id, name, goal, productivityStrategy, color}) => (
          <NextStepContextRow
            key={id}
            title={name}
            description={goal || productivityStrategy?.reason}
            color={color || PROJECT_COLOR}
            selected={state.context === id}
            onPress={() => finder.setContext(id)}
          />
        ))}
      </View>
      <UserContextField
        heading={texts.considerHeading}
        placeholder={texts.contextPlaceholder}
        value={state.contextText}
        onChangeText={finder.setContextText}
        chips={nextStepsChips.map(label => ({label}))}
        onAddWish={finder.addToUserContext}
      />
      <PrimaryButton
        small
        label={texts.findSteps}
        onPress={() => void finder.requestNextStep()}
        style={styles.find}
      />
    </>
  )
}

const styles = StyleSheet.create({
  contexts: {gap: 8},
  find: {alignSelf: 'flex-end', minWidth: 140},
})
