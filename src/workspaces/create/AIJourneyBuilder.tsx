/*
 * Renders one screen of the AI creation flow at a time, chosen by the step that useAiProject
 * reports. The hook holds the prompt, answers, draft and transitions; the components here only
 * display them and pass user actions back. Loading, failure, questions and proposal are checked in
 * turn, and whatever is left shows the prompt. The unsaved state is passed up to the parent
 * whenever it changes.
 */
import ArrowLeft from 'lucide-react-native/icons/arrow-left'
import {useEffect} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'
import {JourneyLoader} from './JourneyLoader'
import type {UnsavedWorkspaceState} from './confirmLeaveWorkspaceCreation'
import {PromptStep} from './PromptStep'
import {ProposalView} from './ProposalView'
import {QuestionsStep} from './QuestionsStep'
import {useAiProject} from './useAiProject'

/**
 * Callbacks to the surrounding creation flow. The first two are handed straight to useAiProject,
 * which decides when to call them.
 */
interface AIJourneyBuilderProps {
  /** Called when the workspace has been created and all data reloaded. */
  onComplete: () => void
  onConfirmed: () => void
  onSwitchToManual: () => void
  /**
   * Reports what would be lost on leaving. It runs inside an effect, so a stable function avoids
   * needless repeated calls.
   */
  onUnsavedStateChange: (unsavedState: UnsavedWorkspaceState) => void
}

/** Creates a workspace with the AI: prompt, questions, proposal. */
export function AIJourneyBuilder({
  onComplete,
  onConfirmed,
  onSwitchToManual,
  onUnsavedStateChange,
}: AIJourneyBuilderProps) {
  const project = useAiProject({onComplete, onConfirmed})
  const {step, draft, unsavedState} = project
  // Runs after the first render and again when the state or the callback changes. The callback's
  // result becomes the effect's result, so it must not return a function: React would run that as
  // a cleanup.
  useEffect(() => onUnsavedStateChange(unsavedState), [onUnsavedStateChange, unsavedState])
  // The key restarts the loader when the step changes from processing to creating. Without it
  // React would keep the same instance, and a message counter of 2 would make the second phase
  // begin with its third message.
  if (step.name === 'processing' || step.name === 'creating') {
    return <JourneyLoader key={step.name} mode={step.name} />
  }
  // Retrying means going back through the hook, not sending the same request again from here.
  if (step.name === 'unclear') {
    return <FailedRequest message={step.message} onRetry={project.goBack} />
  }
  if (step.name === 'questions') {
    return (
      <>
        <BackButton onPress={project.goBack} />
        <QuestionsStep
          questions={step.questions}
          answers={project.answers}
          onAnswer={project.setAnswer}
          onComplete={project.submitAnswers}
        />
      </>
    )
  }
  // A proposal step without a draft doesn't match and falls through to the prompt, so ProposalView
  // can rely on having a draft.
  if (step.name === 'proposal' && draft) return <ProposalView draft={draft} project={project} />
  return (
    <PromptStep
      prompt={project.prompt}
      onChange={project.setPrompt}
      onSubmit={project.submit}
      onSwitchToManual={onSwitchToManual}
      isSubmitting={project.isSubmitting}
      reportSpeech={project.reportSpeech}
    />
  )
}

function BackButton({onPress}: {onPress: () => void}) {
  const {ink} = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      hitSlop={8}
      onPress={onPress}
      style={({pressed}) => [styles.back, pressed && styles.pressed]}
    >
      <ArrowLeft size={20} color={ink} />
      <Text style={[styles.backLabel, {color: ink}]}>{workspacesCopy.proposal.back}</Text>
    </Pressable>
  )
}

/**
 * The message comes from the step itself, while the heading is fixed. The alert role lets screen
 * readers announce the message when it appears.
 */
function FailedRequest({message, onRetry}: {message: string; onRetry: () => void}) {
  const themed = useThemedStyles(unclearStyles)
  return (
    <View style={styles.unclear}>
      <View style={themed.card}>
        <Text accessibilityRole="header" style={themed.title}>
          {workspacesCopy.ai.unclearGoal}
        </Text>
        <Text role="alert" style={themed.message}>
          {message}
        </Text>
        <PrimaryButton label={workspacesCopy.proposal.retry} onPress={onRetry} />
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  back: {
    alignSelf: 'flex-start',
    minHeight: 40,
    paddingHorizontal: 16,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  backLabel: {fontSize: 15, fontWeight: '500'},
  pressed: {opacity: 0.72},
  unclear: {flex: 1, padding: 16, justifyContent: 'center'},
})

/**
 * Kept apart from the static styles because these colours depend on the theme; useThemedStyles
 * supplies the palette.
 */
const unclearStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      padding: 20,
      gap: 12,
      borderRadius: 22,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    title: {fontSize: 18, lineHeight: 24, fontWeight: '600', color: colors.ink},
    message: {fontSize: 15, lineHeight: 21, color: colors.muted},
  })
