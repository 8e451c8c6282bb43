import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import Clock from 'lucide-react-native/icons/clock'
import FileText from 'lucide-react-native/icons/file-text'
import ListTodo from 'lucide-react-native/icons/list-todo'
import Route from 'lucide-react-native/icons/route'
import {StyleSheet, View} from 'react-native'
import type {Note, ProductivityStrategy} from '@/data/types'
import {NoteListCard} from '@/notes/card/NoteListCard'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'
import {PhaseRoadmap} from '../phases/PhaseRoadmap'
import {BuilderFooter} from './BuilderFooter'
import {CollapsibleSection} from './CollapsibleSection'
import {getWorkspaceDraftCardWorkspace, toNoteCard, type WorkspaceDraft} from './draft'
import {DraftTaskCards, WorkspaceDraftEventCard} from './DraftCards'
import {WorkspaceColorRefreshButton, WorkspaceTitleChip} from './ProjectHead'
import type {AiProject} from './useAiProject'
import {WorkspaceTypeControl} from './WorkspaceTypeControl'

interface ProposalViewProps {
  draft: WorkspaceDraft
  project: AiProject
}

/** Shows the AI's workspace draft. The user can remove parts before creating it. */
export function ProposalView({draft, project}: ProposalViewProps) {
  const themed = useThemedStyles(proposalStyles)
  const texts = workspacesCopy.proposal
  return (
    <>
      <BottomSheetScrollView
        style={styles.scroll}
        contentContainerStyle={styles.content}
        showsVerticalScrollIndicator={false}
      >
        <View style={styles.head}>
          <WorkspaceTitleChip workspace={draft} />
          <WorkspaceColorRefreshButton onPress={project.showNextPalette} />
        </View>
        {draft.goal !== '' && (
          <TruncatedText numberOfLines={2} style={themed.goal}>
            {draft.goal}
          </TruncatedText>
        )}
        <WorkspaceTypeControl value={draft.type} onChange={project.setType} />
        {draft.productivityStrategy && <Strategy strategy={draft.productivityStrategy} />}
        <CollapsibleSection title={texts.roadmapSection} Icon={Route}>
          {draft.phases.length > 0 ? (
            <PhaseRoadmap phases={draft.phases} workspace={draft} />
          ) : (
            <Text style={themed.goal}>{workspacesCopy.ai.planPending}</Text>
          )}
        </CollapsibleSection>
        <CollapsibleSection title={texts.tasksSection} Icon={ListTodo}>
          <DraftTaskCards
            tasks={draft.initialTasks}
            workspace={draft}
            areSuggested
            onDelete={project.removeTask}
          />
          {draft.initialTasks.length === 0 && <Text style={themed.goal}>{texts.noTasks}</Text>}
        </CollapsibleSection>
        <CollapsibleSection title={texts.eventsSection} Icon={Clock}>
          {draft.calendarEvents.map((event, index) => (
            <WorkspaceDraftEventCard
              key={event?.id ?? `${event?.title}-${index}`}
              event={event}
              index={index}
              workspace={draft}
              onDelete={() => project.removeEvent(index)}
            />
          ))}
          {draft.calendarEvents.length === 0 && <Text style={themed.goal}>{texts.noEvents}</Text>}
        </CollapsibleSection>
        {draft.notes.length > 0 && (
          <CollapsibleSection title={texts.notesSection} Icon={FileText}>
            {draft.notes.map((note, index) => (
              <DraftNoteCard
                key={note?.id ?? `${note?.title}-${index}`}
                note={note}
                index={index}
                workspace={draft}
                onDelete={() => project.removeNote(index)}
              />
            ))}
          </CollapsibleSection>
        )}
      </BottomSheetScrollView>
      <BuilderFooter
        backLabel={texts.retry}
        canCreate
        isSaving={false}
        onBack={project.tryAgain}
        onCreate={project.create}
      />
    </>
  )
}

function Strategy({strategy: {name, reason, rules}}: {strategy: ProductivityStrategy}) {
  const themed = useThemedStyles(proposalStyles)
  return (
    <View style={themed.strategy}>
      <Text style={themed.strategyName}>{name}</Text>
      {reason ? <Text style={themed.strategyText}>{reason}</Text> : null}
      {/* The AI may send something other than a list. */}
      {Array.isArray(rules) &&
        rules.map(rule => (
          <Text key={rule} style={themed.strategyText}>
            - {rule}
          </Text>
        ))}
    </View>
  )
}

interface DraftNoteCardProps {
  note: Partial<Note>
  index: number
  workspace: WorkspaceDraft
  onDelete: () => void
}

const noop = () => {}

function DraftNoteCard({note, index, workspace, onDelete}: DraftNoteCardProps) {
  const preview = getWorkspaceDraftCardWorkspace(workspace)
  return (
    <NoteListCard
      note={toNoteCard(note, index, preview)}
      workspaces={[preview]}
      deleteOnly
      onOpenNote={noop}
      onPinNote={noop}
      onMoveNoteToWorkspace={() => Promise.resolve()}
      onDeleteNote={onDelete}
    />
  )
}

const styles = StyleSheet.create({
  scroll: {flex: 1},
  content: {paddingHorizontal: 16, paddingTop: 4, paddingBottom: 20, gap: 16},
  head: {flexDirection: 'row', alignItems: 'center', gap: 10},
})

const proposalStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    goal: {fontSize: 14, lineHeight: 20, color: colors.muted},
    strategy: {
      padding: 14,
      gap: 4,
      borderRadius: radii.lg,
      backgroundColor: colors.amberSoft,
    },
    strategyName: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    strategyText: {fontSize: 14, lineHeight: 20, color: colors.text},
  })
