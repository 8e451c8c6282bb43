/*
 * Renders the task filters as a controlled form. The sheet holds no state: a press sends
 * `onChange` a partial change computed from the `filters` prop, and the choice shows once the
 * parent passes the new filters back. Workspace takes a single value, while priorities, due dates
 * and completion are lists in which a press toggles one value. Applying and closing are left to
 * the parent.
 */
import {StyleSheet, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {FilterOption, FilterPill} from '@/ui/listTools/FilterOption'
import {FilterSection, FilterSheetFrame} from '@/ui/listTools/FilterSheetFrame'
import {toggled} from '@/ui/listTools/listTools'
import {
  DEFAULT_TASK_LIST_FILTERS,
  TASK_COMPLETION_FILTER_OPTIONS,
  TASK_DUE_FILTER_OPTIONS,
  TASK_PRIORITY_FILTER_OPTIONS,
  type TaskListFilters,
} from './constants'
import {tasksScreenCopy} from './copy'
import {countFilters} from './screenState'

interface TasksFilterSheetProps {
  visible: boolean
  /**
   * TasksSheets passes `state.draftFilters` here, whereas the dot in the list's header depends on
   * `state.filters`. The two can differ while the sheet is open.
   */
  filters: TaskListFilters
  /**
   * Gets only the fields that a press changes, so the receiver has to merge them into the current
   * filters. Pressing the shared-only option when it is off sends `{sharedOnly: true}` and says
   * nothing about the other fields.
   */
  onChange: (change: Partial<TaskListFilters>) => void
  onApply: () => void
  onClose: () => void
}

/** Edits draft filters. The list changes only when they are applied. */
export function TasksFilterSheet({
  visible,
  filters,
  onChange,
  onApply,
  onClose,
}: TasksFilterSheetProps) {
  const {t} = useTranslation()
  // Both the active marks and the next values below come from these fields, so an option that
  // looks selected is also the one that a press removes.
  const {workspace, priorities, due, completion, sharedOnly} = filters
  return (
    <FilterSheetFrame
      visible={visible}
      title={tasksScreenCopy.filters}
      reset={{
        label: tasksScreenCopy.reset,
        disabled: countFilters(filters) === 0,
        // Reset takes the same path as any other edit, so it changes the draft and still needs
        // Apply to reach the list.
        onPress: () => onChange(DEFAULT_TASK_LIST_FILTERS),
      }}
      apply={{label: tasksScreenCopy.apply, onPress: onApply}}
      resetBesideApply
      onClose={onClose}
    >
      <FilterSection label={tasksScreenCopy.workspace} role="radiogroup">
        <FilterOption
          role="radio"
          label={tasksScreenCopy.allWorkspaces}
          active={workspace === 'all'}
          onPress={() => onChange({workspace: 'all'})}
        />
        <FilterOption
          role="radio"
          label={tasksScreenCopy.noWorkspace}
          active={workspace === 'none'}
          onPress={() => onChange({workspace: 'none'})}
        />
      </FilterSection>
      <FilterSection label={tasksScreenCopy.priority}>
        {TASK_PRIORITY_FILTER_OPTIONS.map(({value, labelKey, color}) => (
          <FilterOption
            key={value}
            label={t(labelKey)}
            color={color}
            active={priorities.includes(value)}
            onPress={() => onChange({priorities: toggled(priorities, value)})}
          />
        ))}
      </FilterSection>
      <FilterSection label={tasksScreenCopy.due}>
        <View style={styles.pills}>
          {TASK_DUE_FILTER_OPTIONS.map(({value, labelKey}) => (
            <FilterPill
              key={value}
              label={t(labelKey)}
              active={due.includes(value)}
              onPress={() => onChange({due: toggled(due, value)})}
            />
          ))}
        </View>
      </FilterSection>
      <FilterSection label={tasksScreenCopy.completion}>
        {TASK_COMPLETION_FILTER_OPTIONS.map(({value, labelKey}) => (
          <FilterOption
            key={value}
            label={t(labelKey)}
            active={completion.includes(value)}
            onPress={() => onChange({completion: toggled(completion, value)})}
          />
        ))}
        <FilterOption
          label={tasksScreenCopy.sharedOnly}
          icon="people-outline"
          active={sharedOnly}
          onPress={() => onChange({sharedOnly: !sharedOnly})}
        />
      </FilterSection>
    </FilterSheetFrame>
  )
}

/**
 * Lets the due pills continue on a new row when they don't fit the width.
 */
const styles = StyleSheet.create({
  pills: {paddingHorizontal: 8, flexDirection: 'row', flexWrap: 'wrap', gap: 8},
})
