import Check from 'lucide-react-native/icons/check'
import FileText from 'lucide-react-native/icons/file-text'
import Trash from 'lucide-react-native/icons/trash-2'
import {useRouter} from 'expo-router'
import {type ComponentProps, type ComponentRef, useEffect, useRef} from 'react'
import {ActivityIndicator, Platform, Pressable, StyleSheet, View} from 'react-native'
import {useRecord} from '@/data/context'
import type {Task} from '@/data/types'
import {TaskCompletionAnimation} from '@/ui/TaskCompletionAnimation'
import {Text, TextInput} from '@/ui/Text'
import {chosenButton} from '@/ui/chosenButton'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useTaskCompletionColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {taskEditorCopy} from '../copy'
import {EventVoiceButton} from '../EventVoiceButton'
import {TaskChips} from './TaskChips'
import type {TaskEditor} from './useTaskEditor'

interface TaskFieldsProps extends ComponentProps<typeof TaskChips> {
  voice: Omit<ComponentProps<typeof EventVoiceButton>, 'label'>
}

export function getEditorTitle({isNew, isSubtask}: TaskEditor): string {
  const {editTask, newSubtask, newTask} = taskEditorCopy.header
  if (!isNew) return editTask
  return isSubtask ? newSubtask : newTask
}

/** What stands on the editor's panel, in both of its presentations. */
export function TaskFields({editor, voice, onOpenPicker}: TaskFieldsProps) {
  const {saved, isOccurrence} = editor
  return (
    <View style={styles.fields}>
      <Header editor={editor} />
      <View style={styles.titleRow}>
        {saved && <CompletionCircle editor={editor} task={saved} />}
        <TitleField editor={editor} voice={voice} />
      </View>
      {saved?.noteId && <SourceNote noteId={saved.noteId} onLeave={editor.leave} />}
      <TaskChips editor={editor} onOpenPicker={onOpenPicker} />
      {isOccurrence && <SeriesScope editor={editor} />}
    </View>
  )
}

interface EditorProps {
  editor: TaskEditor
}

function Header({editor}: EditorProps) {
  const {form, isNew, isSaving, isDeleting, save, remove} = editor
  const themed = useThemedStyles(fieldStyles)
  const colors = useColors()
  const {header} = taskEditorCopy
  const isBusy = isSaving || isDeleting
  const cannotSave = isBusy || !form.title.trim()
  return (
    <View style={styles.header}>
      <Text accessibilityRole="header" numberOfLines={1} style={themed.heading}>
        {getEditorTitle(editor)}
      </Text>
      {remove && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={header.deleteTask}
          aria-busy={isDeleting}
          disabled={isBusy}
          hitSlop={6}
          onPress={remove}
          style={({pressed}) => [styles.delete, pressed && styles.pressed]}
        >
          {isDeleting ? (
            <ActivityIndicator size="small" color={colors.rose} />
          ) : (
            <Trash size={18} color={colors.rose} />
          )}
        </Pressable>
      )}
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={isNew ? header.create : header.save}
        aria-busy={isSaving}
        disabled={cannotSave}
        hitSlop={6}
        onPress={save}
        style={({pressed}) => [
          themed.save,
          cannotSave && !isSaving && styles.disabled,
          pressed && styles.pressed,
        ]}
      >
        {isSaving ? (
          <ActivityIndicator size="small" color={colors.selectedInk} />
        ) : (
          <Text style={themed.saveLabel}>{isNew ? header.create : header.save}</Text>
        )}
      </Pressable>
    </View>
  )
}

function CompletionCircle({editor, task}: EditorProps & {task: Task}) {
  const {isCompleted, isCompleting, complete, finishCompletion} = editor
  const colors = useColors()
  const completion = useTaskCompletionColors()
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

/** On the phone the panel has to stand before the keyboard comes up; a real keyboard waits for nothing. */
const FOCUS_DELAY_MS = Platform.OS === 'web' ? 0 : 320

function TitleField({editor, voice}: EditorProps & Pick<TaskFieldsProps, 'voice'>) {
  const {form, change, visible, opening, isNew, isSubtask, isSaving, save} = editor
  const themed = useThemedStyles(fieldStyles)
  const {faint} = useColors()
  const {header} = taskEditorCopy
  const field = useRef<ComponentRef<typeof TextInput>>(null)
  useEffect(() => {
    if (!visible || !isNew) return
    const timer = setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS)
    return () => clearTimeout(timer)
  }, [visible, isNew, opening])
  const placeholder = isSubtask ? header.subtaskPlaceholder : header.taskPlaceholder
  return (
    <View style={styles.title}>
      <TextInput
        ref={field}
        accessibilityLabel={placeholder}
        placeholder={placeholder}
        placeholderTextColor={faint}
        value={form.title}
        editable={!isSaving}
        onChangeText={title => change({type: 'change', fields: {title}})}
        returnKeyType="done"
        onSubmitEditing={() => {
          if (isNew && form.title.trim()) save()
        }}
        style={themed.input}
      />
      <EventVoiceButton
        {...voice}
        variant="inline"
        label={header.voiceInput}
        style={styles.voice}
      />
    </View>
  )
}

function SourceNote({noteId, onLeave}: {noteId: string; onLeave: (then: () => void) => void}) {
  const note = useRecord('note', noteId)
  const router = useRouter()
  const colors = useColors()
  if (!note) return null
  const {untitled, openSourceNote} = taskEditorCopy.header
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
      <Text numberOfLines={1} style={[styles.noteTitle, {color: colors.muted}]}>
        {title}
      </Text>
    </Pressable>
  )
}

const SCOPE_ACCENT = '#F47B20'

function SeriesScope({editor}: EditorProps) {
  const {form, change} = editor
  const colors = useColors()
  const {thisTask, wholeSeries} = taskEditorCopy.series
  return (
    <View style={styles.scope}>
      {[false, true].map(isWholeSeries => {
        const active = form.isWholeSeries === isWholeSeries
        return (
          <Pressable
            key={String(isWholeSeries)}
            accessibilityRole="button"
            {...chosenButton(active)}
            hitSlop={{top: 6, bottom: 6}}
            onPress={() => change({type: 'change', fields: {isWholeSeries}})}
            style={({pressed}) => [styles.scopeOption, pressed && styles.pressed]}
          >
            <Text
              style={[
                styles.scopeLabel,
                {color: active ? SCOPE_ACCENT : colors.muted},
                active && styles.scopeActive,
              ]}
            >
              {isWholeSeries ? wholeSeries : thisTask}
            </Text>
          </Pressable>
        )
      })}
    </View>
  )
}

const styles = StyleSheet.create({
  fields: {paddingTop: 12, gap: 10},
  header: {flexDirection: 'row', alignItems: 'center', gap: 8},
  delete: {width: 32, height: 32, alignItems: 'center', justifyContent: 'center'},
  pressed: {opacity: 0.7},
  disabled: {opacity: 0.4},
  titleRow: {flexDirection: 'row', alignItems: 'center', gap: 10},
  circle: {
    width: 24,
    height: 24,
    borderRadius: 12,
    borderWidth: 1.5,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: {flex: 1, minWidth: 0, justifyContent: 'center'},
  voice: {position: 'absolute', right: 5},
  note: {minHeight: 32, flexDirection: 'row', alignItems: 'center', gap: 6},
  noteTitle: {flexShrink: 1, fontSize: 13},
  scope: {flexDirection: 'row', gap: 20},
  scopeOption: {minHeight: 32, justifyContent: 'center'},
  scopeLabel: {fontSize: 13},
  scopeActive: {fontWeight: '700'},
})

const fieldStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: {flex: 1, minWidth: 0, fontSize: 18, fontWeight: '600', color: colors.ink},
    save: {
      height: 32,
      minWidth: 76,
      paddingHorizontal: 14,
      borderRadius: 16,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.selectedFill,
    },
    saveLabel: {fontSize: 13, fontWeight: '600', color: colors.selectedInk},
    input: {
      height: 44,
      paddingLeft: 14,
      paddingRight: 52,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: colors.border,
      fontSize: 16,
      color: colors.ink,
      backgroundColor: colors.surface,
    },
  })
