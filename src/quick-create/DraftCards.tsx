import Check from 'lucide-react-native/icons/check'
import Clock from 'lucide-react-native/icons/clock'
import FileText from 'lucide-react-native/icons/file-text'
import Pencil from 'lucide-react-native/icons/pencil'
import Trash from 'lucide-react-native/icons/trash-2'
import X from 'lucide-react-native/icons/x'
import {ActivityIndicator, StyleSheet, View} from 'react-native'
import {CalendarTimelineCard} from '@/calendar/cards/CalendarTimelineCard'
import {buildCalendarItems} from '@/data/calendar/items'
import type {Workspace} from '@/data/types'
import {TaskListCard} from '@/tasks/card/TaskListCard'
import {Button} from '@/ui/kit/Button'
import {labeledGroupProps} from '@/ui/labeledGroupProps'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import type {DraftKind} from '@/voice/capture/drafts'
import type {
  SmartCaptureEventDraft,
  SmartCaptureNoteDraft,
  SmartCaptureTaskDraft,
} from '@/voice/capture/types'
import {quickCreateCopy} from './copy'
import type {CreationStatus, DetectedDraft} from './detectedDrafts'
import {toCalendarEvent, toSmartCaptureTaskListCardTask} from './records'

const TONES = {
  creating: ['amber', 'amberSoft', null],
  created: ['green', 'greenSoft', Check],
  error: ['rose', 'roseSoft', X],
  pending: ['muted', 'cream', Clock],
} as const

function CreationStatusPill({status}: {status: CreationStatus}) {
  const styles = useThemedStyles(cardStyles)
  const colors = useColors()
  const [tone, ground, Mark] = TONES[status]
  const color = colors[tone]
  return (
    <View style={[styles.status, {backgroundColor: colors[ground]}]}>
      {Mark ? <Mark size={12} color={color} /> : <ActivityIndicator size={12} color={color} />}
      <Text style={[styles.statusLabel, {color}]}>{quickCreateCopy.status[status]}</Text>
    </View>
  )
}

interface StatusRowProps {
  type: DraftKind
  title: string
  status: CreationStatus | null
}

/** Shows the creation status of a draft, or nothing before it starts. */
function SmartCaptureStatusRow({type, title, status}: StatusRowProps) {
  const styles = useThemedStyles(cardStyles)
  if (!status) return null
  return (
    <View style={styles.statusRow} accessibilityLiveRegion="polite">
      <CreationStatusPill status={status} />
      <TruncatedText numberOfLines={1} style={styles.statusTitle}>
        {quickCreateCopy.draftLine(quickCreateCopy[type], title)}
      </TruncatedText>
    </View>
  )
}

interface DraftActions {
  /** Set while the drafts are being created. */
  disabled: boolean
  onEdit: () => void
  onRemove: () => void
}

function SmartCaptureDraftActions({
  title,
  disabled,
  onEdit,
  onRemove,
}: DraftActions & {title: string}) {
  const styles = useThemedStyles(cardStyles)
  const colors = useColors()
  const {edit, editDraft, remove, removeDraft} = quickCreateCopy
  const button = {
    tone: 'plain',
    iconSize: 14,
    disabled,
    disabledOpacity: 0.52,
    hitSlop: {top: 6, bottom: 6},
    style: styles.action,
    labelStyle: styles.actionLabel,
  } as const
  return (
    <View {...labeledGroupProps(title)} style={styles.actions}>
      <Button
        {...button}
        icon={Pencil}
        ink={colors.ink}
        label={edit}
        accessibilityLabel={editDraft}
        onPress={onEdit}
      />
      <Button
        {...button}
        icon={Trash}
        ink={colors.rose}
        label={remove}
        accessibilityLabel={removeDraft}
        onPress={onRemove}
      />
    </View>
  )
}

interface TaskDraftRowProps extends DraftActions {
  detected: DetectedDraft<SmartCaptureTaskDraft>
  index: number
  workspaces: readonly Workspace[]
  onSelect: (isSelected: boolean) => void
}

const ignore = () => {}

export function TaskDraftRow({
  detected: {draft, isSelected, status},
  index,
  workspaces,
  onSelect,
  ...actions
}: TaskDraftRowProps) {
  const task = toSmartCaptureTaskListCardTask(draft, index)
  return (
    <View>
      <TaskListCard
        task={task}
        workspaces={workspaces}
        readOnly
        variant="aiSuggestion"
        showWorkspace={Boolean(task.workspaceId)}
        aiSuggestionSelected={isSelected}
        onToggleAiSuggestion={() => {
          if (!actions.disabled) onSelect(!isSelected)
        }}
        onToggleTask={ignore}
        onDeleteTask={ignore}
        onUpdateTaskDate={ignore}
        onUpdateTaskWorkspace={ignore}
        onUpdateTaskPriority={ignore}
      />
      <SmartCaptureStatusRow type="task" title={task.title} status={status} />
      {draft.id && <SmartCaptureDraftActions title={task.title} {...actions} />}
    </View>
  )
}

interface EventDraftRowProps extends DraftActions {
  detected: DetectedDraft<SmartCaptureEventDraft>
  index: number
  workspaces: readonly Workspace[]
}

const EVENT_HEIGHT = 58

export function EventDraftRow({
  detected: {draft, status},
  index,
  workspaces,
  ...actions
}: EventDraftRowProps) {
  const event = toCalendarEvent(draft, index)
  const [item] = buildCalendarItems({events: [event], tasks: [], workspaces})
  return (
    <View>
      {item && (
        <CalendarTimelineCard
          readOnly
          showsDay
          item={item}
          height={EVENT_HEIGHT}
          onEdit={ignore}
          onToggleTask={ignore}
        />
      )}
      <SmartCaptureStatusRow type="event" title={event.title} status={status} />
      {draft.id && <SmartCaptureDraftActions title={event.title} {...actions} />}
    </View>
  )
}

interface NoteDraftRowProps extends DraftActions {
  detected: DetectedDraft<SmartCaptureNoteDraft>
}

export const NoteDraftRow = ({detected: {draft, status}, ...actions}: NoteDraftRowProps) => (
  <View>
    <SmartCaptureNoteDraftCard note={draft} status={status} />
    <SmartCaptureDraftActions title={draft.title} {...actions} />
  </View>
)

function SmartCaptureNoteDraftCard({
  note: {title, text},
  status,
}: {
  note: SmartCaptureNoteDraft
  status: CreationStatus | null
}) {
  const styles = useThemedStyles(cardStyles)
  const colors = useColors()
  return (
    <View style={styles.note}>
      <FileText size={18} color={colors.amber} />
      <View style={styles.noteContent}>
        <View style={styles.noteHead}>
          <TruncatedText numberOfLines={2} style={styles.noteTitle}>
            {title || quickCreateCopy.note}
          </TruncatedText>
          {status && <CreationStatusPill status={status} />}
        </View>
        {text !== '' && (
          <TruncatedText numberOfLines={3} style={styles.noteText}>
            {text}
          </TruncatedText>
        )}
      </View>
    </View>
  )
}

const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    status: {
      flexShrink: 0,
      minHeight: 22,
      paddingHorizontal: 8,
      borderRadius: 999,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 4,
    },
    statusLabel: {fontSize: 10, fontWeight: '600'},
    statusRow: {
      paddingHorizontal: 4,
      paddingTop: 6,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 8,
    },
    statusTitle: {flex: 1, fontSize: 12, color: colors.muted},
    actions: {
      paddingTop: 6,
      flexDirection: 'row',
      justifyContent: 'flex-end',
      gap: 8,
    },
    action: {
      minHeight: 32,
      paddingHorizontal: 10,
      borderRadius: 10,
      gap: 6,
      backgroundColor: colors.cream,
    },
    actionLabel: {fontSize: 13, fontWeight: '500'},
    note: {
      padding: 14,
      borderRadius: 16,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      gap: 10,
    },
    noteContent: {flex: 1, minWidth: 0, gap: 4},
    noteHead: {flexDirection: 'row', alignItems: 'flex-start', gap: 8},
    noteTitle: {flex: 1, fontSize: 15, fontWeight: '500', color: colors.ink},
    noteText: {fontSize: 13, lineHeight: 18, color: colors.muted},
  })
