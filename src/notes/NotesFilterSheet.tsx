/*
 * Lets the user narrow the notes list by workspace, type and date of change. The sheet keeps no
 * state: the marked options come from the filters prop, and a press reports only the changed field
 * through onChange, so the caller has to merge it and pass the result back. Applying and closing
 * are separate callbacks, which lets the caller keep the choices as a draft until then.
 */
import {StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {useTranslation} from '@/i18n/i18n'
import {TandeoPinIcon} from '@/note-editor/TandeoPinIcon'
import {FilterOption, FilterPill} from '@/ui/listTools/FilterOption'
import {FilterSection, FilterSheetFrame} from '@/ui/listTools/FilterSheetFrame'
import {useColors} from '@/ui/theme/ThemeProvider'
import {notesScreenCopy} from './copy'
import {
  countActiveNoteFilters,
  DEFAULT_NOTES_FILTERS,
  getWorkspaceFilterOptions,
  NOTE_DATE_FILTERS,
  NOTE_TYPE_FILTERS,
  type NotesFeedFilters,
} from './feed'

interface NotesFilterSheetProps {
  visible: boolean
  filters: NotesFeedFilters
  workspaces: readonly Workspace[]
  /**
   * Gets one field for an option, such as {date: 'week'}, and the whole set of defaults for a
   * reset.
   */
  onChange: (change: Partial<NotesFeedFilters>) => void
  onApply: () => void
  onClose: () => void
}

/**
 * Types without an entry here get no icon; 'pinned' gets its own pin drawing through the leading
 * prop instead.
 */
const TYPE_ICONS = {text: 'document-text-outline', meeting: 'mic-outline'} as const

/**
 * These are translation keys for t(), unlike the other labels of the sheet, which are ready texts
 * from notesScreenCopy.
 */
const DATE_LABELS = {
  any: 'notes.dateAny',
  today: 'notes.dateToday',
  week: 'notes.dateWeek',
  month: 'notes.dateMonth',
} as const

/** Filters of the notes list, which take effect when applied. */
export function NotesFilterSheet({
  visible,
  filters,
  workspaces,
  onChange,
  onApply,
  onClose,
}: NotesFilterSheetProps) {
  const {t} = useTranslation()
  const colors = useColors()
  // 'all' and 'none' share the workspace field with real workspace ids, so one comparison marks
  // the active option in the whole group. The key is set here because the same function also
  // serves the mapped workspaces.
  const renderWorkspaceOption = (value: string, label: string, color?: string) => (
    <FilterOption
      key={value}
      role="radio"
      label={label}
      color={color}
      active={filters.workspace === value}
      onPress={() => onChange({workspace: value})}
    />
  )
  return (
    <FilterSheetFrame
      visible={visible}
      title={notesScreenCopy.filters}
      reset={{
        label: notesScreenCopy.reset,
        disabled: countActiveNoteFilters(filters) === 0,
        // Reset goes through onChange like any other choice, so by itself it neither applies the
        // filters nor closes the sheet.
        onPress: () => onChange(DEFAULT_NOTES_FILTERS),
      }}
      apply={{label: notesScreenCopy.apply, onPress: onApply}}
      resetBesideApply
      onClose={onClose}
    >
      <FilterSection label={notesScreenCopy.workspace} role="radiogroup">
        {renderWorkspaceOption('all', notesScreenCopy.allWorkspaces)}
        {renderWorkspaceOption('none', notesScreenCopy.noWorkspace, colors.faint)}
        {getWorkspaceFilterOptions(workspaces).map(({id, name, color}) =>
          renderWorkspaceOption(id, name, color || colors.amber),
        )}
      </FilterSection>
      <FilterSection label={notesScreenCopy.type} role="radiogroup">
        {NOTE_TYPE_FILTERS.map(type => (
          <FilterOption
            key={type}
            role="radio"
            label={notesScreenCopy.types[type]}
            icon={type in TYPE_ICONS ? TYPE_ICONS[type as keyof typeof TYPE_ICONS] : undefined}
            leading={type === 'pinned' && <TandeoPinIcon size={13} color={colors.muted} />}
            active={filters.type === type}
            onPress={() => onChange({type})}
          />
        ))}
      </FilterSection>
      <FilterSection label={notesScreenCopy.changed} role="radiogroup">
        <View style={styles.pills}>
          {NOTE_DATE_FILTERS.map(date => (
            <FilterPill
              key={date}
              role="radio"
              label={t(DATE_LABELS[date])}
              active={filters.date === date}
              onPress={() => onChange({date})}
            />
          ))}
        </View>
      </FilterSection>
    </FilterSheetFrame>
  )
}

const styles = StyleSheet.create({
  pills: {paddingHorizontal: 8, flexDirection: 'row', flexWrap: 'wrap', gap: 8},
})
