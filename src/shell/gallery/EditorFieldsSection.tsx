/*
 * Shows the chips, pickers, voice buttons and sync badges of the editors with sample data. The
 * pickers write to local state, and the chips at the top read it back, so a choice can be seen at
 * once in its chip. The chips themselves don't open anything; the PickerButtons below them do.
 * Voice and sync samples are fixed, one for each listed status.
 */
import Bell from 'lucide-react-native/icons/bell'
import BriefcaseBusiness from 'lucide-react-native/icons/briefcase-business'
import Timer from 'lucide-react-native/icons/timer'
import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import type {SyncStatus, Workspace} from '@/data/types'
import {EventVoiceButton} from '@/editors/EventVoiceButton'
import {DurationContent} from '@/editors/pickers/DurationContent'
import {ReminderPickerContent} from '@/editors/pickers/ReminderPicker'
import {formatReminderDetail} from '@/editors/pickers/reminderRules'
import {formatTaskDuration} from '@/editors/pickers/taskDuration'
import {TimeWheelPickerPopover} from '@/editors/pickers/TimeWheelPickerPopover'
import {WorkspacesPopover} from '@/editors/pickers/WorkspacesPopover'
import {ChipButton} from '@/editors/task/ChipButton'
import type {Reminder} from '@/editors/types'
import {SyncStatusBadge} from '@/tasks/SyncStatusBadge'
import {PickerButton} from './PickerButton'

/**
 * Covers the cases a chip must cope with: both colours, neither, and a long name with a text
 * colour but no background. The cast is there because the entries carry only the fields needed
 * here.
 */
const workspaces = [
  {id: 'home', name: 'Home', color: '#0f8f6f', bgColor: '#e6f5ef'},
  {id: 'plain', name: 'No colours'},
  {id: 'long', name: 'A project whose name is longer than its pill', color: '#7257c7'},
] as Workspace[]

/**
 * Sample levels handed to every voice button, whatever its status.
 */
const LEVELS = [0.1, 0.3, 0.8, 1, 0.5]
/**
 * Drawn in both the default and the inline variant, which makes 2 × 4 = 8 buttons. The key joins
 * variant and status because each status occurs twice.
 */
const VOICE = ['idle', 'connecting', 'recording', 'processing'] as const
const SYNC: SyncStatus[] = ['local', 'syncing', 'failed', 'conflict']

/**
 * For controls that are here only to be looked at.
 */
const ignore = () => {}

/** What the task and event editors are made of, with its pickers. */
export function EditorFieldsSection() {
  // Null means that no duration was chosen and leaves the chip unfilled. A chosen 0 is a value and
  // fills it, although the picker shows 0 in both cases.
  const [minutes, setMinutes] = useState<number | null>(null)
  const [range, setRange] = useState({start: '10:00', end: '11:00'})
  const [reminders, setReminders] = useState<Reminder[]>([])
  // While this is null the chip falls back to the label 'Project' and gets no colours.
  const [workspace, setWorkspace] = useState<Workspace | null>(null)
  // 86,400,000 ms is 24 hours. The initialiser runs once, so the reminder picker gets the same
  // date on every render instead of one that moves with the clock.
  const [tomorrow] = useState(() => new Date(Date.now() + 86_400_000))
  // With an empty text the chip reads 'Remind' and stays unfilled, so label and fill follow from
  // the same value.
  const reminderText = formatReminderDetail(reminders)
  return (
    <View style={styles.section}>
      <View style={styles.row}>
        <ChipButton
          icon={<Timer size={15} />}
          label={formatTaskDuration(minutes)}
          filled={minutes !== null}
          onPress={ignore}
        />
        <ChipButton
          icon={<Bell size={15} />}
          label={reminderText || 'Remind'}
          filled={reminderText !== ''}
          onPress={ignore}
        />
        <ChipButton
          icon={<BriefcaseBusiness size={15} />}
          iconColor={workspace?.color}
          label={workspace?.name ?? 'Project'}
          color={workspace?.color}
          backgroundColor={workspace?.bgColor}
          maxWidth={220}
          onPress={ignore}
        />
      </View>
      <PickerButton label="Duration">
        {close => <DurationContent minutes={minutes ?? 0} onChange={setMinutes} onClose={close} />}
      </PickerButton>
      <PickerButton label={`Time: ${range.start} – ${range.end}`}>
        {close => (
          <TimeWheelPickerPopover
            {...range}
            onCancel={close}
            onDone={next => {
              // The wheel reports its range only when done, so cancelling closes the picker and
              // leaves the old range in place.
              setRange(next)
              close()
            }}
          />
        )}
      </PickerButton>
      <PickerButton label="Reminder">
        {close => (
          <ReminderPickerContent
            value={reminders}
            date={tomorrow}
            dateHasTime
            onChange={setReminders}
            onClose={close}
          />
        )}
      </PickerButton>
      <PickerButton label="Project">
        {close => (
          <WorkspacesPopover
            workspaces={workspaces}
            selectedWorkspaceId={workspace?.id ?? null}
            onChooseWorkspace={next => {
              // A choice of project finishes the picker, unlike duration and reminder, which get
              // onChange and onClose separately.
              setWorkspace(next)
              close()
            }}
          />
        )}
      </PickerButton>
      <View style={styles.row}>
        {(['default', 'inline'] as const).flatMap(variant =>
          VOICE.map(status => (
            <EventVoiceButton
              key={`${variant} ${status}`}
              variant={variant}
              status={status}
              bars={LEVELS}
              label={`Voice input, ${status}`}
              onPress={ignore}
            />
          )),
        )}
      </View>
      <View style={styles.row}>
        {SYNC.map(status => {
          // The badge needs a whole sync record, but only the status matters to this sample.
          const sync = {status, message: '', updatedAt: ''}
          return <SyncStatusBadge key={status} sync={sync} showTransient onPress={ignore} />
        })}
        <SyncStatusBadge compact sync={{status: 'failed', message: '', updatedAt: ''}} />
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  section: {gap: 8},
  row: {flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8},
})
