/*
 * Shows an open workspace as a header with tabs above one list, with the sheets rendered beside
 * that list. A single model from useWorkspaceDetail feeds both sides: rows and header buttons set
 * its layer, and the sheets read it. The selected tab is local to the list and decides which of
 * the store's records become rows through buildDetailRows, after which each row is drawn according
 * to its kind.
 */
import {useEffect, useMemo, useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {CalendarTimelineCard} from '@/calendar/cards/CalendarTimelineCard'
import {useDataSelector} from '@/data/context'
import type {Workspace} from '@/data/types'
import {NoteListCard} from '@/notes/card/NoteListCard'
import {TaskCardOverlayProvider} from '@/tasks/card/TaskCardOverlayProvider'
import {TaskListCard} from '@/tasks/card/TaskListCard'
import {EmptyState} from '@/ui/kit/EmptyState'
import type {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {TabScreenList} from '@/ui/listTools/TabScreenList'
import {useAfterPaint} from '@/ui/useAfterPaint'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {workspacesCopy} from '../copy'
import {PhaseAddRow, PhaseRoadmap} from '../phases/PhaseRoadmap'
import {DetailHeader} from './DetailHeader'
import {buildDetailRows, type DetailRow, type WorkspaceDetailTab} from './detailRows'
import {useWorkspaceDetail, type WorkspaceDetailModel} from './useWorkspaceDetail'
import {WorkspaceDetailSheets} from './WorkspaceDetailSheets'

interface WorkspaceDetailViewProps {
  workspace: Workspace
  /** True when the workspace no longer exists. The view then closes as soon as no sheet is open. */
  isGone: boolean
  pullRefresh: ReturnType<typeof usePullRefresh>
  onBack: () => void
  /** Asks for confirmation. */
  onDeleteWorkspace: (workspace: Workspace) => void
}

/** An open workspace with its plan, tasks, events and notes. */
export function WorkspaceDetailView({
  workspace,
  isGone,
  pullRefresh,
  onBack,
  onDeleteWorkspace,
}: WorkspaceDetailViewProps) {
  const model = useWorkspaceDetail(workspace)
  // While a sheet is open, a vanished workspace keeps the view mounted, so a form isn't torn away
  // from the user. Once the layer becomes null, the effect below calls onBack.
  const mustClose = isGone && model.layer === null
  // The effect depends on leave and not on onBack, so that a new onBack function from the parent
  // is no reason to run it again.
  const leave = useLatestCallback(onBack)
  useEffect(() => {
    if (mustClose) leave()
  }, [mustClose, leave])
  return (
    <>
      <DetailList
        model={model}
        pullRefresh={pullRefresh}
        onBack={onBack}
        onDelete={() => onDeleteWorkspace(workspace)}
      />
      <WorkspaceDetailSheets model={model} />
    </>
  )
}

interface DetailListProps extends Pick<WorkspaceDetailViewProps, 'pullRefresh' | 'onBack'> {
  model: WorkspaceDetailModel
  onDelete: () => void
}

/** Passes only the needed parts of the model, so that opening a sheet doesn't rerender the list. */
function DetailList({model, pullRefresh, onBack, onDelete}: DetailListProps) {
  const {workspace, phases, taskActions, eventActions, noteActions} = model
  const {openPhase, openNewPhase} = model
  const [tab, setTab] = useState<WorkspaceDetailTab>('roadmap')
  // Highlights the pressed tab first and renders its list in the next frame.
  const shownTab = useAfterPaint(tab)
  // Rows follow shownTab, and so does the placeholder, since both must describe the same tab; only
  // the header uses tab. After a press on the notes tab, the header marks it at once while the
  // list still holds the previous tab's rows.
  const {rows, workspaces} = useRows(shownTab, workspace)
  const cards = {workspaces, taskActions, eventActions, noteActions}
  const roadmap = {workspace, phases, openPhase, openNewPhase}
  return (
    <TaskCardOverlayProvider>
      <TabScreenList
        rows={rows}
        typeOf={({kind}) => kind}
        renderRow={row =>
          row.kind === 'roadmap' ? <Roadmap {...roadmap} /> : <Card row={row} {...cards} />
        }
        header={
          <DetailHeader
            workspace={workspace}
            tab={tab}
            onSelectTab={setTab}
            onBack={onBack}
            onShare={model.openSharing}
            onEdit={model.openEdit}
            onDelete={onDelete}
            onChooseType={model.setType}
          />
        }
        placeholder={<EmptyTab tab={shownTab} />}
        pullRefresh={pullRefresh}
      />
    </TaskCardOverlayProvider>
  )
}

/**
 * Reads each list with its own selector and rebuilds the rows only when the tab, the workspace id
 * or one of the lists changes. The workspaces are returned too, because the task and note cards
 * need them.
 */
function useRows(tab: WorkspaceDetailTab, workspace: Workspace) {
  const tasks = useDataSelector(data => data.tasks)
  const events = useDataSelector(data => data.events)
  const notes = useDataSelector(data => data.notes)
  const workspaces = useDataSelector(data => data.workspaces)
  const rows = useMemo(
    () => buildDetailRows(tab, workspace.id, {tasks, events, notes, workspaces}),
    [tab, workspace.id, tasks, events, notes, workspaces],
  )
  return {rows, workspaces}
}

interface CardProps extends Pick<
  WorkspaceDetailModel,
  'taskActions' | 'eventActions' | 'noteActions'
> {
  /**
   * The roadmap row carries no record and is drawn by Roadmap. Excluding it lets the switch in
   * Card cover every kind without a default.
   */
  row: Exclude<DetailRow, {kind: 'roadmap'}>
  workspaces: readonly Workspace[]
}

/**
 * Passed to each event card, the same whatever the event's duration.
 */
const EVENT_HEIGHT = 58

/**
 * Wraps each card in the same row style, whose bottom padding of 10 makes the gap to the next
 * card.
 */
function Card({row, workspaces, taskActions, eventActions, noteActions}: CardProps) {
  switch (row.kind) {
    case 'task':
      return (
        <View style={styles.row}>
          <TaskListCard task={row.task} workspaces={workspaces} {...taskActions} />
        </View>
      )
    case 'event':
      return (
        <View style={styles.row}>
          <CalendarTimelineCard
            item={row.item}
            height={EVENT_HEIGHT}
            showsDay
            onToggleTask={taskActions.onToggleTask}
            {...eventActions}
          />
        </View>
      )
    case 'note':
      return (
        <View style={styles.row}>
          <NoteListCard note={row.note} workspaces={workspaces} {...noteActions} />
        </View>
      )
  }
}

type RoadmapProps = Pick<
  WorkspaceDetailModel,
  'workspace' | 'phases' | 'openPhase' | 'openNewPhase'
>

/**
 * Shows the empty message itself, because the roadmap tab has one row even without phases, so the
 * list isn't empty and EmptyTab has nothing to say. PhaseRoadmap is rendered in both cases and
 * gets the row for adding a phase even when there are none yet.
 */
function Roadmap({workspace, phases, openPhase, openNewPhase}: RoadmapProps) {
  const {roadmapEmptyTitle, roadmapEmptyText} = workspacesCopy.detail
  return (
    <>
      {phases.length === 0 && (
        <EmptyState icon="map-outline" title={roadmapEmptyTitle} text={roadmapEmptyText} />
      )}
      <PhaseRoadmap
        phases={phases}
        workspace={workspace}
        withAddSlot={<PhaseAddRow onPress={openNewPhase} />}
        onOpenPhaseDetails={openPhase}
      />
    </>
  )
}

function EmptyTab({tab}: {tab: WorkspaceDetailTab}) {
  const texts = workspacesCopy.detail
  switch (tab) {
    case 'tasks':
      return (
        <EmptyState
          icon="checkbox-marked-circle-outline"
          title={texts.tasksEmptyTitle}
          text={texts.tasksEmptyText}
        />
      )
    case 'calendar':
      return (
        <EmptyState
          icon="calendar-blank-outline"
          title={texts.eventsEmptyTitle}
          text={texts.eventsEmptyText}
        />
      )
    case 'notes':
      return (
        <EmptyState
          icon="note-text-outline"
          title={texts.notesEmptyTitle}
          text={texts.notesEmptyText}
        />
      )
    // The roadmap tab has one fixed row, so it needs no text here.
    case 'roadmap':
      return null
  }
}

const styles = StyleSheet.create({row: {paddingBottom: 10}})
