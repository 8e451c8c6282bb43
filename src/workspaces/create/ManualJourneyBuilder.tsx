/*
 * Lays out the form for building a workspace by hand: name, colours, goal, type, phases, tasks and
 * events. All draft data and actions live in the object from useManualProject, which is passed
 * whole to the sections and the editor sheets, so they work on the same draft. Adding a task or
 * event goes through a sheet that the hook opens and closes, while a phase is edited inline in the
 * roadmap. The parent is told whether there is unsaved input.
 */
import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import Clock from 'lucide-react-native/icons/clock'
import ListTodo from 'lucide-react-native/icons/list-todo'
import Route from 'lucide-react-native/icons/route'
import {useEffect} from 'react'
import {StyleSheet, View} from 'react-native'
import {EventEditorSheet, TaskEditorSheet} from '@/editors/sheets'
import {useToday} from '@/i18n/useToday'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {AUTO_GROW_INPUT_STYLE} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'
import {PhaseAddRow, PhaseRoadmap} from '../phases/PhaseRoadmap'
import {BuilderFooter} from './BuilderFooter'
import {CollapsibleSection} from './CollapsibleSection'
import {DraftTaskCards, WorkspaceDraftEventCard} from './DraftCards'
import {InlinePhaseEditor} from './InlinePhaseEditor'
import type {UnsavedWorkspaceState} from './confirmLeaveWorkspaceCreation'
import {WorkspaceColorRefreshButton, WorkspaceTitleChip} from './ProjectHead'
import {type ManualProject, useManualProject} from './useManualProject'
import {WorkspaceTypeControl} from './WorkspaceTypeControl'

/**
 * onCancel is tied to the back button, whereas onClose is given to the hook and isn't called from
 * here.
 */
interface ManualJourneyBuilderProps {
  /** Returns to creation with the AI. */
  onCancel: () => void
  /** Called when the workspace has been created. */
  onClose: () => void
  /**
   * Receives 'typed' while there is unsaved input and null otherwise.
   */
  onUnsavedStateChange: (unsavedState: UnsavedWorkspaceState) => void
}

/** Creates a workspace manually. */
export function ManualJourneyBuilder({
  onCancel,
  onClose,
  onUnsavedStateChange,
}: ManualJourneyBuilderProps) {
  const project = useManualProject(onClose)
  const {hasUnsavedInput, workspace, change} = project
  // Also runs after the first render, so the parent starts with a correct value. Depending on the
  // flag rather than the whole draft avoids a report on each keystroke.
  useEffect(
    () => onUnsavedStateChange(hasUnsavedInput ? 'typed' : null),
    [onUnsavedStateChange, hasUnsavedInput],
  )
  const themed = useThemedStyles(builderStyles)
  const {faint} = useColors()
  const texts = workspacesCopy.proposal
  // The footer and the editor sheets are outside the scroll view, so the buttons stay in place
  // while the content scrolls. keyboardShouldPersistTaps lets a button react to the first tap
  // while the keyboard is open; otherwise that tap would only close it. An unset goal is shown as
  // an empty string to keep the input controlled.
  return (
    <>
      <BottomSheetScrollView
        style={styles.scroll}
        contentContainerStyle={styles.content}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
      >
        <View style={styles.head}>
          <WorkspaceTitleChip
            workspace={withName(workspace)}
            onChangeName={name => change({name})}
          />
          <WorkspaceColorRefreshButton onPress={project.showNextPalette} />
        </View>
        <BottomSheetTextInput
          accessibilityLabel={texts.goalPlaceholder}
          value={workspace.goal ?? ''}
          onChangeText={goal => change({goal})}
          placeholder={texts.goalPlaceholder}
          placeholderTextColor={faint}
          multiline
          style={[themed.goal, AUTO_GROW_INPUT_STYLE]}
        />
        <WorkspaceTypeControl value={workspace.type} onChange={type => change({type})} />
        <Sections project={project} />
      </BottomSheetScrollView>
      <BuilderFooter
        backLabel={texts.back}
        canCreate={project.canCreate}
        isSaving={project.isSaving}
        onBack={onCancel}
        onCreate={() => void project.create()}
      />
      <Editors project={project} />
    </>
  )
}

/**
 * Fills in an empty name for the title chip, which is given a workspace with a name. The rest
 * object carries all remaining fields, not only colours: {goal: 'x'} becomes {name: '', goal:
 * 'x'}. The draft itself isn't changed.
 */
const withName = ({name = '', ...colors}: ManualProject['workspace']) => ({name, ...colors})

/**
 * The three collapsible lists of the draft. Because their data comes from the shared project
 * object, collapsing a section doesn't lose entries or a half-filled phase form.
 */
function Sections({project}: {project: ManualProject}) {
  const {workspace, phases, phaseForm, tasks, events, open} = project
  const texts = workspacesCopy.proposal
  // The slot after the phases holds either the form or the row that opens it, depending on whether
  // phaseForm is set. The new phase gets the index phases.length: with two phases that is 2, which
  // the form displays as number 3. removeTask is passed directly because DraftTaskCards supplies
  // the index, while the event card's onDelete has no argument, so the index is bound here.
  return (
    <>
      <CollapsibleSection title={texts.roadmapSection} Icon={Route}>
        <PhaseRoadmap
          phases={phases}
          workspace={workspace}
          withAddSlot={
            phaseForm ? (
              <InlinePhaseEditor
                index={phases.length}
                form={phaseForm}
                onChange={project.changePhase}
                onCancel={project.closePhase}
                onSave={project.addPhase}
              />
            ) : (
              <PhaseAddRow onPress={project.openPhase} />
            )
          }
        />
      </CollapsibleSection>
      <CollapsibleSection title={texts.tasksSection} Icon={ListTodo}>
        <DraftTaskCards tasks={tasks} workspace={workspace} onDelete={project.removeTask} />
        <PrimaryButton
          variant="soft"
          icon="add"
          label={texts.addTask}
          onPress={() => open('task')}
        />
      </CollapsibleSection>
      <CollapsibleSection title={texts.eventsSection} Icon={Clock}>
        {events.map((event, index) => (
          <WorkspaceDraftEventCard
            key={event.id}
            event={event}
            index={index}
            workspace={workspace}
            onDelete={() => project.removeEvent(index)}
          />
        ))}
        <PrimaryButton
          variant="soft"
          icon="add"
          label={texts.addEvent}
          onPress={() => open('event')}
        />
      </CollapsibleSection>
    </>
  )
}

/**
 * The sheets for new tasks and events. Both stay rendered and are switched by the visible prop;
 * since editor holds a single value, at most one of them is visible. They get an empty workspace
 * list, so no existing workspace is offered for an entry that belongs to this draft.
 */
function Editors({project: {editor, closeEditor, addTask, addEvent}}: {project: ManualProject}) {
  // Starting date for a new event, as a draft has no selected calendar day.
  const today = useToday()
  return (
    <>
      <TaskEditorSheet
        visible={editor === 'task'}
        task={null}
        workspaces={[]}
        onClose={closeEditor}
        onSubmit={addTask}
      />
      <EventEditorSheet
        visible={editor === 'event'}
        selectedDate={today}
        workspaces={[]}
        onClose={closeEditor}
        onSubmit={addEvent}
      />
    </>
  )
}

/**
 * flex 1 gives the scroll view the height that the footer leaves over.
 */
const styles = StyleSheet.create({
  scroll: {flex: 1},
  content: {paddingHorizontal: 16, paddingTop: 4, paddingBottom: 20, gap: 16},
  head: {flexDirection: 'row', alignItems: 'center', gap: 10},
})

/**
 * textAlignVertical keeps the goal text at the top of the field on Android, where a multiline
 * input would otherwise centre it within the minimum height.
 */
const builderStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    goal: {
      minHeight: 72,
      paddingHorizontal: 14,
      paddingTop: 13,
      paddingBottom: 12,
      borderRadius: 16,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      fontSize: 15,
      lineHeight: 21,
      textAlignVertical: 'top',
      color: colors.ink,
    },
  })
