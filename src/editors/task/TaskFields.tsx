/*
 * Lays out the task editor from top to bottom and keeps no state of its own: values come from the
 * editor object, and edits go back through it. What is being typed lives in the form, while the
 * completion circle and the link to the source note read the saved record, so a new task shows
 * neither. Only an occurrence of a series gets the choice between this task and the whole series.
 */
import Check from 'lucide-react-native/icons/check'
import FileText from 'lucide-react-native/icons/file-text'
import {useRouter} from 'expo-router'
import type {ComponentProps} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {useRecord} from '@/data/context'
import type {Task} from '@/data/types'
import {TaskCompletionAnimation} from '@/ui/TaskCompletionAnimation'
import {TruncatedText} from '@/ui/TruncatedText'
import {useColors, useTaskCompletionColors} from '@/ui/theme/ThemeProvider'
import {taskEditorCopy} from '../copy'
import {EditorHeader} from '../EditorHeader'
import {SeriesScope} from '../SeriesScope'
import {TitleField} from '../TitleField'
import {TaskChips} from './TaskChips'
import type {TaskEditor} from './useTaskEditor'

/**
 * Extending the props of TaskChips keeps editor and onOpenPicker in step with what is passed down
 * to it.
 */
interface TaskFieldsProps extends ComponentProps<typeof TaskChips> {
  /**
   * Left out, the label depends on isNew; an empty string would be kept, because the fallback uses
   * ??.
   */
  saveLabel?: string
}

/**
 * isNew is tested first, so an existing subtask gets the same title as any other existing task.
 * The frame and the header both call this and so agree.
 */
export function getTaskEditorTitle({isNew, isSubtask}: TaskEditor): string {
  const {editTask, newSubtask, newTask} = taskEditorCopy.header
  if (!isNew) return editTask
  return isSubtask ? newSubtask : newTask
}

/** The content of the task editor, for both the sheet and the inline panel. */
export function TaskFields({editor, saveLabel, onOpenPicker}: TaskFieldsProps) {
  const {form, change, saved, isOccurrence} = editor
  const {header, series} = taskEditorCopy
  return (
    <View style={styles.fields}>
      <EditorHeader
        editor={editor}
        title={getTaskEditorTitle(editor)}
        deleteLabel={header.deleteTask}
        saveLabel={saveLabel ?? (editor.isNew ? header.create : header.save)}
      />
      <View style={styles.titleRow}>
        {saved && <CompletionCircle editor={editor} task={saved} />}
        <TitleField
          editor={editor}
          placeholder={editor.isSubtask ? header.subtaskPlaceholder : header.taskPlaceholder}
          voice={{...editor.voice, label: header.voiceInput}}
        />
      </View>
      {saved?.noteId && <SourceNote noteId={saved.noteId} onLeave={editor.leave} />}
      <TaskChips editor={editor} onOpenPicker={onOpenPicker} />
      {isOccurrence && (
        <SeriesScope
          oneLabel={series.thisTask}
          allLabel={series.wholeSeries}
          color={SCOPE_ACCENT}
          isWholeSeries={form.isWholeSeries}
          onChange={isWholeSeries => change({type: 'change', fields: {isWholeSeries}})}
        />
      )}
    </View>
  )
}

interface EditorProps {
  editor: TaskEditor
}

function CompletionCircle({editor, task}: EditorProps & {task: Task}) {
  // Without a complete function the circle is shown but can't be pressed. It is also disabled
  // while completing, so a second press can't start again before the animation has called
  // finishCompletion.
  const {isCompleted, isCompleting, complete, finishCompletion} = editor
  const colors = useColors()
  const completion = useTaskCompletionColors()
  // The fill appears as soon as completion begins, while aria-checked waits for isCompleted. The
  // check mark and the animation exclude each other: with both flags true, only the animation is
  // drawn.
  const isFilled = isCompleted || isCompleting
  return (
    <Pressable
      accessibilityRole="checkbox"
      accessibilityLabel={task.title}
      aria-checked={isCompleted}
      disabled={!complete || isCompleting}
      hitSlop={10}
      onPress={complete}
      style={[
        styles.circle,
        {borderColor: colors.faint},
        isFilled && {borderColor: completion.accent, backgroundColor: completion.accent},
      ]}
    >
      {isCompleted && !isCompleting && <Check size={15} color={completion.check} strokeWidth={3} />}
      {isCompleting && <TaskCompletionAnimation size={24} onComplete={finishCompletion} />}
    </Pressable>
  )
}

/**
 * A press doesn't navigate by itself. It hands the navigation to onLeave, which decides when to
 * run it, and the push then waits for the next animation frame. The id is encoded so that a
 * character such as & can't split the query.
 */
function SourceNote({noteId, onLeave}: {noteId: string; onLeave: (then: () => void) => void}) {
  const note = useRecord('note', noteId)
  const router = useRouter()
  const colors = useColors()
  // This return has to stay below the hooks, which must run in the same order on every render,
  // whether or not the note is found.
  if (!note) return null
  const {untitled, openSourceNote} = taskEditorCopy.header
  // Uses || and not ??, so that an empty title is replaced as well as a missing one.
  const title = note.title || untitled
  return (
    <Pressable
      accessibilityRole="link"
      accessibilityLabel={openSourceNote(title)}
      hitSlop={{top: 6, bottom: 6}}
      onPress={() =>
        onLeave(() =>
          requestAnimationFrame(() =>
            router.push(`/notes?openNoteId=${encodeURIComponent(noteId)}`),
          ),
        )
      }
      style={({pressed}) => [styles.note, pressed && styles.pressed]}
    >
      <FileText size={15} color={colors.muted} />
      <TruncatedText numberOfLines={1} style={[styles.noteTitle, {color: colors.muted}]}>
        {title}
      </TruncatedText>
    </Pressable>
  )
}

/**
 * A fixed color, the same in every theme. It can be declared below TaskFields because it is read
 * only on rendering.
 */
const SCOPE_ACCENT = '#F47B20'

/**
 * Small controls reach a touch size of 44 through their hitSlop: the circle is 24 plus 10 on each
 * side, the note row 32 plus 6 above and below. The circle's 24 also matches the size given to its
 * animation, so change them together.
 */
const styles = StyleSheet.create({
  fields: {paddingTop: 12, gap: 10},
  pressed: {opacity: 0.7},
  titleRow: {flexDirection: 'row', alignItems: 'center', gap: 10},
  circle: {
    width: 24,
    height: 24,
    borderRadius: 12,
    borderWidth: 1.5,
    alignItems: 'center',
    justifyContent: 'center',
  },
  note: {minHeight: 32, flexDirection: 'row', alignItems: 'center', gap: 6},
  noteTitle: {flexShrink: 1, fontSize: 13},
})
