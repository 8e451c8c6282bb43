/*
 * Shows the task filters in a bottom sheet with reset and apply buttons. The sheet holds no filter
 * state: it draws the `filters` it is given and reports each tap as a partial change through
 * `onChange`, so the owner must merge the change and pass the result back before a row looks
 * different. Applying is a separate callback. All parts share one themed style sheet.
 */
import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import type {ReactNode} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {useTranslation} from '@/i18n/i18n'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {
  DEFAULT_TASK_LIST_FILTERS,
  TASK_COMPLETION_FILTER_OPTIONS,
  TASK_DUE_FILTER_OPTIONS,
  TASK_PRIORITY_FILTER_OPTIONS,
  type TaskListFilters,
} from './constants'
import {tasksScreenCopy} from './copy'
import {FilterOption, FilterPill} from './FilterOption'
import {countFilters, toggled} from './screenState'
import {SheetFrame} from './SheetFrame'

interface FilterSheetProps {
  visible: boolean
  filters: TaskListFilters
  /**
   * Receives only the fields that changed. List fields arrive as the whole new list, not as the
   * one value that was tapped.
   */
  onChange: (change: Partial<TaskListFilters>) => void
  /**
   * Called without arguments, so the owner applies the filters it already holds. The apply button
   * doesn't call `onClose`; closing the sheet after applying is up to the owner.
   */
  onApply: () => void
  /**
   * Passed on to `SheetFrame`. Nothing here resets the filters when the sheet closes.
   */
  onClose: () => void
}

/** Chooses what the list is narrowed to. Nothing counts before it is applied. */
export function FilterSheet({visible, filters, onChange, onApply, onClose}: FilterSheetProps) {
  const {t} = useTranslation()
  const styles = useThemedStyles(sheetStyles)
  // The footer pads by this inset but by at least 12 points: an inset of 34 gives 34, an inset of
  // 0 gives 12.
  const {bottom} = useSafeAreaInsets()
  // Workspace holds one value, and its two rows act as radio buttons. Priorities, due and
  // completion are lists in which several values can be active, and `sharedOnly` is a plain
  // switch.
  const {workspace, priorities, due, completion, sharedOnly} = filters
  // Turns off both reset buttons when no filter is counted. The `disabled` prop blocks the press,
  // and the faded style, applied separately, makes that visible.
  const isUntouched = countFilters(filters) === 0
  // Shared by the reset buttons in the header and the footer, so that they can't differ in
  // behaviour. `as const` keeps the role as the literal 'button', which the prop's type requires,
  // instead of widening it to a string.
  const reset = {
    accessibilityRole: 'button',
    disabled: isUntouched,
    // Sends the complete default filters as the change, so that every field is overwritten in one
    // call. Like any other change, it still has to be applied.
    onPress: () => onChange(DEFAULT_TASK_LIST_FILTERS),
  } as const

  return (
    <SheetFrame visible={visible} onClose={onClose} title={tasksScreenCopy.filters}>
      <View style={styles.header}>
        <Text accessibilityRole="header" style={styles.title}>
          {tasksScreenCopy.filters}
        </Text>
        <Pressable {...reset} hitSlop={12} style={isUntouched && styles.disabled}>
          <Text style={styles.resetLabel}>{tasksScreenCopy.reset}</Text>
        </Pressable>
      </View>
      <BottomSheetScrollView
        showsVerticalScrollIndicator={false}
        style={styles.scroll}
        contentContainerStyle={styles.body}
      >
        <Section label={tasksScreenCopy.workspace} role="radiogroup">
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
        </Section>
        <Section label={tasksScreenCopy.priority}>
          {TASK_PRIORITY_FILTER_OPTIONS.map(({value, labelKey, color}) => (
            <FilterOption
              key={value}
              label={t(labelKey)}
              color={color}
              active={priorities.includes(value)}
              onPress={() => onChange({priorities: toggled(priorities, value)})}
            />
          ))}
        </Section>
        <Section label={tasksScreenCopy.due}>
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
        </Section>
        <Section label={tasksScreenCopy.completion}>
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
        </Section>
      </BottomSheetScrollView>
      <View style={[styles.footer, {paddingBottom: Math.max(bottom, 12)}]}>
        <Pressable {...reset} style={[styles.button, isUntouched && styles.disabled]}>
          <Text style={styles.buttonLabel}>{tasksScreenCopy.reset}</Text>
        </Pressable>
        <Pressable
          accessibilityRole="button"
          onPress={onApply}
          style={({pressed}) => [styles.button, styles.primary, pressed && styles.pressed]}
        >
          <Text style={[styles.buttonLabel, styles.primaryLabel]}>{tasksScreenCopy.apply}</Text>
        </Pressable>
      </View>
    </SheetFrame>
  )
}

interface SectionProps {
  label: string
  /**
   * Pass 'radiogroup' when only one of the options can be active, with `role="radio"` on the
   * options themselves. The default suits options that are switched independently.
   */
  role?: 'group' | 'radiogroup'
  children: ReactNode
}

/**
 * Groups options under a caption. The label is used twice: as visible text, and as the group's
 * name for screen readers.
 */
function Section({label, role = 'group', children}: SectionProps) {
  const styles = useThemedStyles(sheetStyles)
  return (
    <View role={role} aria-label={label}>
      <Text style={styles.sectionLabel}>{label}</Text>
      {children}
    </View>
  )
}

/**
 * Takes the palette as a parameter, so the colours follow the theme. In the style arrays above,
 * later entries win: `primary` replaces only the background of `button`, and `primaryLabel` only
 * the text colour. `flex: 1` gives the two footer buttons equal widths.
 */
const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    header: {
      paddingHorizontal: 20,
      paddingBottom: 10,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
    },
    title: {fontSize: 20, fontWeight: '600', color: colors.ink},
    resetLabel: {fontSize: 14, fontWeight: '500', color: colors.amber},
    scroll: {flex: 1},
    body: {paddingHorizontal: 12, paddingBottom: 16, gap: 18},
    sectionLabel: {
      paddingHorizontal: 8,
      paddingBottom: 8,
      fontSize: 12,
      fontWeight: '600',
      color: colors.muted,
    },
    pills: {paddingHorizontal: 8, flexDirection: 'row', flexWrap: 'wrap', gap: 8},
    footer: {
      paddingHorizontal: 16,
      paddingTop: 12,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
      flexDirection: 'row',
      gap: 10,
    },
    button: {
      flex: 1,
      height: 48,
      borderRadius: 16,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    primary: {backgroundColor: colors.selectedFill},
    buttonLabel: {fontSize: 15, fontWeight: '600', color: colors.ink},
    primaryLabel: {color: colors.selectedInk},
    disabled: {opacity: 0.4},
    pressed: {opacity: 0.78},
  })
