import {StyleSheet, View} from 'react-native'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useFocusOnViewSwitch} from '@/ui/useFocusOnViewSwitch'
import {eventEditorCopy} from '../copy'
import {EditorHeader} from '../EditorHeader'
import {SeriesScope} from '../SeriesScope'
import {TitleField} from '../TitleField'
import {EventChips, type EventChipsProps} from './EventChips'
import {MeetingNoteCard} from './MeetingNoteCard'
import {TextPanel, type TextPanelName} from './TextPanel'
import type {EventEditor} from './useEventEditor'

interface EventFieldsProps extends EventChipsProps {
  saveLabel?: string
  /** The open text panel. */
  panel: TextPanelName | null
  onClosePanel: () => void
}

export const getEventEditorTitle = ({isNew}: EventEditor): string =>
  isNew ? eventEditorCopy.newEvent : eventEditorCopy.editEvent

/** The content of the event editor, for both the sheet and the inline panel. */
export function EventFields({editor, saveLabel, panel, onClosePanel, ...chips}: EventFieldsProps) {
  const {form, change, saved, isOccurrence} = editor
  const {amber} = useColors()
  const copy = eventEditorCopy
  const fields = useFocusOnViewSwitch(panel ?? 'chips')
  return (
    <View ref={fields} style={styles.fields}>
      <EditorHeader
        editor={editor}
        title={getEventEditorTitle(editor)}
        deleteLabel={copy.deleteEvent}
        saveLabel={saveLabel ?? (editor.isNew ? copy.add : copy.save)}
      />
      <View style={styles.title}>
        <TitleField
          editor={editor}
          placeholder={copy.titlePlaceholder}
          voice={{...editor.voice, label: copy.voiceTitle}}
        />
      </View>
      <EventChips {...chips} editor={editor} />
      {isOccurrence && (
        <SeriesScope
          centered
          oneLabel={copy.thisEvent}
          allLabel={copy.wholeSeries}
          color={amber}
          isWholeSeries={form.isWholeSeries}
          onChange={isWholeSeries => change({type: 'change', fields: {isWholeSeries}})}
        />
      )}
      {saved && <MeetingNoteCard eventId={saved.id} onLeave={editor.leave} />}
      {panel && <TextPanel editor={editor} name={panel} onDone={onClosePanel} />}
    </View>
  )
}

const styles = StyleSheet.create({
  fields: {paddingTop: 12, gap: 10},
  title: {flexDirection: 'row'},
})
