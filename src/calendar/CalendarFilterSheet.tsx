import {useState} from 'react'
import {Pressable, ScrollView, StyleSheet, View} from 'react-native'
import {NEUTRAL_WORKSPACE} from '@/data/calendar/items'
import type {Workspace} from '@/data/types'
import {useTranslation} from '@/i18n/i18n'
import {FilterOption} from '@/ui/listTools/FilterOption'
import {FilterSection, FilterSheetFrame, FilterTextButton} from '@/ui/listTools/FilterSheetFrame'
import {toggled} from '@/ui/listTools/listTools'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {calendarScreenCopy} from './copy'
import {
  type CalendarFilters,
  getActiveFilterCount,
  getDefaultCalendarFilters,
  ITEM_TYPE_FILTERS,
  NO_WORKSPACE,
} from './filters'

interface CalendarFilterSheetProps {
  visible: boolean
  filters: CalendarFilters
  workspaces: readonly Workspace[]
  onChange: (filters: CalendarFilters) => void
  onClose: () => void
}

const PERIODS = [
  {value: 'today', labelKey: 'calendar.periodToday'},
  {value: 'week', labelKey: 'calendar.periodWeek'},
  {value: 'month', labelKey: 'calendar.periodMonth'},
] as const

/** Edits a draft of the filters, which “Apply” puts into effect. “Reset” takes effect at once. */
export function CalendarFilterSheet({
  visible,
  filters,
  workspaces,
  onChange,
  onClose,
}: CalendarFilterSheetProps) {
  const {t} = useTranslation()
  const styles = useThemedStyles(periodStyles)
  const {muted} = useColors()
  const isLarge = useLargeText()
  const [draft, setDraft] = useState(filters)
  // Start from the applied filters each time the sheet opens.
  const [applied, setApplied] = useState({visible, filters})
  if (applied.visible !== visible || applied.filters !== filters) {
    setApplied({visible, filters})
    if (visible) setDraft(filters)
  }
  const choose = (change: Partial<CalendarFilters>) => setDraft({...draft, ...change})
  const {period, workspaceIds, itemTypes, showCompleted} = draft
  const toggleWorkspace = (id: string) => choose({workspaceIds: toggled(workspaceIds, id)})
  return (
    <FilterSheetFrame
      visible={visible}
      title={calendarScreenCopy.filters}
      reset={{
        label: calendarScreenCopy.reset,
        disabled: getActiveFilterCount(draft) === 0,
        onPress: () => onChange(getDefaultCalendarFilters()),
      }}
      apply={{
        label: calendarScreenCopy.apply,
        onPress: () => {
          onChange(draft)
          onClose()
        },
      }}
      onClose={onClose}
    >
      <FilterSection label={calendarScreenCopy.period} role="radiogroup">
        <View style={styles.periods}>
          {PERIODS.map(({value, labelKey}) => (
            <Pressable
              key={value}
              role="radio"
              aria-checked={value === period}
              onPress={() => choose({period: value})}
              style={({pressed}) => [
                styles.period,
                isLarge && styles.largePeriod,
                value === period && styles.chosenPeriod,
                pressed && styles.pressed,
              ]}
            >
              <Text
                numberOfLines={1}
                style={[styles.periodLabel, value === period && styles.chosenPeriodLabel]}
              >
                {t(labelKey)}
              </Text>
            </Pressable>
          ))}
        </View>
      </FilterSection>
      <FilterSection
        label={calendarScreenCopy.project}
        action={
          <FilterTextButton
            label={calendarScreenCopy.allProjects}
            disabled={workspaceIds.length === 0}
            onPress={() => choose({workspaceIds: []})}
          />
        }
      >
        <ScrollView nestedScrollEnabled style={styles.projects}>
          {workspaces.map(({id, name, color}) => (
            <FilterOption
              key={id}
              label={name}
              color={color || muted}
              active={workspaceIds.includes(id)}
              onPress={() => toggleWorkspace(id)}
            />
          ))}
          <FilterOption
            label={calendarScreenCopy.noProject}
            color={NEUTRAL_WORKSPACE.color}
            active={workspaceIds.includes(NO_WORKSPACE)}
            onPress={() => toggleWorkspace(NO_WORKSPACE)}
          />
        </ScrollView>
      </FilterSection>
      <FilterSection label={calendarScreenCopy.type}>
        {ITEM_TYPE_FILTERS.map(type => (
          <FilterOption
            key={type}
            label={calendarScreenCopy.kinds[type]}
            active={itemTypes.includes(type)}
            onPress={() => {
              const types = toggled(itemTypes, type)
              if (types.length > 0) choose({itemTypes: types})
            }}
          />
        ))}
      </FilterSection>
      <FilterSection label={calendarScreenCopy.extra}>
        <FilterOption
          label={calendarScreenCopy.showCompleted}
          active={showCompleted}
          onPress={() => choose({showCompleted: !showCompleted})}
        />
      </FilterSection>
    </FilterSheetFrame>
  )
}

const periodStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    periods: {paddingHorizontal: 8, flexDirection: 'row', flexWrap: 'wrap', gap: 8},
    period: {
      flexGrow: 1,
      flexShrink: 1,
      flexBasis: 0,
      minWidth: 0,
      height: 40,
      paddingHorizontal: 6,
      borderRadius: radii.round,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    // With large text, a third of the row would truncate the label.
    largePeriod: {flexBasis: 'auto', paddingHorizontal: 16},
    chosenPeriod: {backgroundColor: colors.selectedFill},
    periodLabel: {fontSize: 14, fontWeight: '500', color: colors.text},
    chosenPeriodLabel: {color: colors.selectedInk},
    projects: {maxHeight: 176},
    pressed: {opacity: 0.78},
  })
