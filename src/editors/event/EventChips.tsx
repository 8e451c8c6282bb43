import Bell from 'lucide-react-native/icons/bell'
import BriefcaseBusiness from 'lucide-react-native/icons/briefcase-business'
import Calendar from 'lucide-react-native/icons/calendar'
import Clock from 'lucide-react-native/icons/clock'
import FileText from 'lucide-react-native/icons/file-text'
import Link from 'lucide-react-native/icons/link'
import MapPin from 'lucide-react-native/icons/map-pin'
import Phone from 'lucide-react-native/icons/phone'
import Repeat from 'lucide-react-native/icons/repeat'
import Users from 'lucide-react-native/icons/users'
import {useRef} from 'react'
import {View} from 'react-native'
import {getEventRepeatControl} from '@/data/recurrence/events'
import {formatDate, formatRelativeDay} from '@/i18n/dates'
import {useToday} from '@/i18n/useToday'
import {useProjectColors} from '@/ui/theme/projectColors'
import {ChipButton, type PickerControl} from '../ChipButton'
import {type ChipRowHandle, ChipRow} from '../ChipRow'
import {eventEditorCopy, taskEditorCopy} from '../copy'
import {formatReminderDetail} from '../pickers/reminderRules'
import {showCannotRepeatAlert} from '../showCannotRepeatAlert'
import {formatRecurring, formatSimpleRecurrence} from '../pickers/repeatRules'
import {EventAttendeeAvatarStack} from './EventAttendees'
import type {EventPickerName} from './EventPicker'
import type {TextPanelName} from './TextPanel'
import type {EventEditor} from './useEventEditor'

export interface EventChipsProps {
  editor: EventEditor
  /** Opens a picker beside the chip that was pressed. */
  onOpenPicker: (name: EventPickerName, chip: PickerControl) => void
  onTogglePanel: (name: TextPanelName) => void
}

const ICON = 15

/** One chip for each field of the event, in a row that scrolls. */
export function EventChips({editor, onOpenPicker, onTogglePanel}: EventChipsProps) {
  const {form, change, saved, workspace, members, attendeeIds, isOccurrence} = editor
  const copy = eventEditorCopy
  const {dateWith, projectWith, remindWith, repeatWith} = taskEditorCopy.fields
  const row = useRef<ChipRowHandle>(null)
  const project = useProjectColors(workspace)

  const today = useToday()

  const isCall = form.type === 'call'
  const type = isCall ? copy.call : copy.event
  const day =
    formatRelativeDay(form.day, {now: today, keys: ['today', 'tomorrow']}) ??
    formatDate(form.day, {day: 'numeric', month: 'short'})
  const reminder = formatReminderDetail(form.reminders)
  const repeatLabel = formatSimpleRecurrence(form.simpleRecurrence) ?? formatRecurring(editor.rule)
  const repeat = getEventRepeatControl(saved, repeatLabel)
  const openRepeat = (chip: PickerControl) => {
    if (!editor.canRepeat) return showCannotRepeatAlert(copy)
    if (isOccurrence) change({type: 'change', fields: {isWholeSeries: true}})
    onOpenPicker('repeat', chip)
  }
  return (
    <ChipRow visible={editor.visible} opening={editor.opening} gap={7} handle={row}>
      <ChipButton
        editor="event"
        icon={isCall ? <Phone size={ICON} /> : <Calendar size={ICON} />}
        label={type}
        accessibilityRole="switch"
        accessibilityState={{checked: isCall}}
        accessibilityLabel={copy.typeLabel(type)}
        accessibilityHint={isCall ? copy.typeHintToEvent : copy.typeHintToCall}
        onPress={() => change({type: 'change', fields: {type: isCall ? 'event' : 'call'}})}
      />
      <ChipButton
        editor="event"
        icon={<Calendar size={ICON} />}
        label={day}
        accessibilityLabel={dateWith(day)}
        filled
        maxWidth={156}
        onPress={chip => onOpenPicker('date', chip)}
      />
      <ChipButton
        editor="event"
        icon={<BriefcaseBusiness size={ICON} />}
        label={workspace?.name ?? copy.project}
        accessibilityLabel={workspace ? projectWith(workspace.name) : copy.project}
        filled={workspace !== null}
        maxWidth={204}
        color={project.color}
        iconColor={project.color}
        backgroundColor={project.bgColor ?? (project.color && `${project.color}18`)}
        borderColor={project.borderColor ?? (project.color && `${project.color}55`)}
        onPress={chip => onOpenPicker('project', chip)}
      />
      {members.length > 0 && (
        <View onLayout={({nativeEvent}) => row.current?.showFrom(nativeEvent.layout.x)}>
          <ChipButton
            editor="event"
            icon={
              attendeeIds.length > 0 ? (
                <EventAttendeeAvatarStack members={members} selectedAttendeeIds={attendeeIds} />
              ) : (
                <Users size={ICON} />
              )
            }
            label={copy.attendees}
            accessibilityLabel={
              attendeeIds.length > 0 ? copy.attendeesCount(attendeeIds.length) : copy.attendees
            }
            filled={attendeeIds.length > 0}
            maxWidth={190}
            onPress={chip => onOpenPicker('attendees', chip)}
          />
        </View>
      )}
      <ChipButton
        editor="event"
        icon={<Clock size={ICON} />}
        label={form.allDay ? copy.allDay : `${form.start} – ${form.end}`}
        filled={!form.allDay}
        maxWidth={168}
        onPress={chip => onOpenPicker('time', chip)}
      />
      <ChipButton
        editor="event"
        icon={<Bell size={ICON} />}
        label={reminder || copy.remind}
        accessibilityLabel={reminder ? remindWith(reminder) : copy.remind}
        filled={form.reminders.length > 0}
        maxWidth={210}
        onPress={chip => onOpenPicker('reminder', chip)}
      />
      <ChipButton
        editor="event"
        icon={<Repeat size={ICON} />}
        label={repeat.label}
        accessibilityLabel={repeatLabel ? repeatWith(repeatLabel) : repeat.label}
        filled={repeat.filled}
        maxWidth={190}
        // Only older events have a weekly simple recurrence, and the repeat picker can't show it.
        disabled={form.simpleRecurrence?.frequency === 'weekly'}
        onPress={openRepeat}
      />
      <ChipButton
        editor="event"
        icon={<MapPin size={ICON} />}
        label={form.location || copy.place}
        accessibilityLabel={form.location ? `${copy.place}: ${form.location}` : copy.place}
        filled={form.location !== ''}
        maxWidth={190}
        onPress={() => onTogglePanel('location')}
      />
      <ChipButton
        editor="event"
        icon={<FileText size={ICON} />}
        label={copy.description}
        filled={form.description !== ''}
        onPress={() => onTogglePanel('description')}
      />
      <ChipButton
        editor="event"
        icon={<Link size={ICON} />}
        label={form.url || copy.link}
        accessibilityLabel={form.url ? `${copy.link}: ${form.url}` : copy.link}
        filled={form.url !== ''}
        maxWidth={210}
        onPress={() => onTogglePanel('url')}
      />
    </ChipRow>
  )
}
