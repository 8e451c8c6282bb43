import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import {type ReactNode, useState} from 'react'
import {Pressable, ScrollView, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import type {Workspace} from '@/data/types'
import {useTranslation} from '@/i18n/i18n'
import {FilterOption} from '@/tasks/FilterOption'
import {BottomSheet} from '@/ui/BottomSheet'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {calendarScreenCopy} from './copy'
import {
  type CalendarFilters,
  getActiveFilterCount,
  getDefaultCalendarFilters,
  ITEM_TYPE_FILTERS,
  NO_WORKSPACE,
} from './filters'
import {NEUTRAL_WORKSPACE} from './items'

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

/** Chooses what the calendar is narrowed to. Nothing counts before it is applied, but for a reset. */
export const CalendarFilterSheet = ({visible, ...body}: CalendarFilterSheetProps) => (
  <BottomSheet
    visible={visible}
    onClose={body.onClose}
    title={calendarScreenCopy.filters}
    snapPoints={['86%']}
  >
    <Body {...body} />
  </BottomSheet>
)

const toggled = <Value,>(values: readonly Value[], value: Value): Value[] =>
  values.includes(value) ? values.filter(other => other !== value) : [...values, value]

/** Begins with the applied filters each time the sheet opens. */
function Body({filters, workspaces, onChange, onClose}: Omit<CalendarFilterSheetProps, 'visible'>) {
  const {t} = useTranslation()
  const styles = useThemedStyles(sheetStyles)
  const {muted} = useColors()
  const {bottom} = useSafeAreaInsets()
  const [draft, setDraft] = useState(filters)
  const choose = (change: Partial<CalendarFilters>) => setDraft({...draft, ...change})
  const {period, workspaceIds, itemTypes, showCompleted} = draft
  const toggleWorkspace = (id: string) => choose({workspaceIds: toggled(workspaceIds, id)})
  return (
    <>
      <View style={styles.header}>
        <Text accessibilityRole="header" style={styles.title}>
          {calendarScreenCopy.filters}
        </Text>
        <TextButton
          label={calendarScreenCopy.reset}
          disabled={getActiveFilterCount(draft) === 0}
          onPress={() => {
            setDraft(getDefaultCalendarFilters())
            onChange(getDefaultCalendarFilters())
          }}
        />
      </View>
      <BottomSheetScrollView
        showsVerticalScrollIndicator={false}
        style={styles.scroll}
        contentContainerStyle={styles.body}
      >
        <Section label={calendarScreenCopy.period} role="radiogroup">
          <View style={styles.periods}>
            {PERIODS.map(({value, labelKey}) => (
              <Pressable
                key={value}
                role="radio"
                aria-checked={value === period}
                onPress={() => choose({period: value})}
                style={({pressed}) => [
                  styles.period,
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
        </Section>
        <Section
          label={calendarScreenCopy.project}
          action={
            <TextButton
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
        </Section>
        <Section label={calendarScreenCopy.type}>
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
        </Section>
        <Section label={calendarScreenCopy.extra}>
          <FilterOption
            label={calendarScreenCopy.showCompleted}
            active={showCompleted}
            onPress={() => choose({showCompleted: !showCompleted})}
          />
        </Section>
      </BottomSheetScrollView>
      <View style={[styles.footer, {paddingBottom: Math.max(bottom, 12)}]}>
        <Pressable
          accessibilityRole="button"
          onPress={() => {
            onChange(draft)
            onClose()
          }}
          style={({pressed}) => [styles.apply, pressed && styles.pressed]}
        >
          <Text style={styles.applyLabel}>{calendarScreenCopy.apply}</Text>
        </Pressable>
      </View>
    </>
  )
}

interface TextButtonProps {
  label: string
  disabled: boolean
  onPress: () => void
}

function TextButton({label, ...button}: TextButtonProps) {
  const styles = useThemedStyles(sheetStyles)
  return (
    <Pressable
      {...button}
      accessibilityRole="button"
      hitSlop={12}
      style={button.disabled && styles.disabled}
    >
      <Text style={styles.textButton}>{label}</Text>
    </Pressable>
  )
}

interface SectionProps {
  label: string
  role?: 'group' | 'radiogroup'
  action?: ReactNode
  children: ReactNode
}

function Section({label, role = 'group', action, children}: SectionProps) {
  const styles = useThemedStyles(sheetStyles)
  return (
    <View role={role} aria-label={label}>
      <View style={styles.heading}>
        <Text style={styles.sectionLabel}>{label}</Text>
        {action}
      </View>
      {children}
    </View>
  )
}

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
    textButton: {fontSize: 14, fontWeight: '500', color: colors.amber},
    disabled: {opacity: 0.35},
    scroll: {flex: 1},
    body: {paddingHorizontal: 12, paddingBottom: 16, gap: 18},
    heading: {
      paddingHorizontal: 8,
      paddingBottom: 8,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
    },
    sectionLabel: {fontSize: 12, fontWeight: '600', color: colors.muted},
    periods: {paddingHorizontal: 8, flexDirection: 'row', gap: 8},
    period: {
      flex: 1,
      minWidth: 0,
      height: 40,
      paddingHorizontal: 6,
      borderRadius: radii.round,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    chosenPeriod: {backgroundColor: colors.selectedFill},
    periodLabel: {fontSize: 14, fontWeight: '500', color: colors.text},
    chosenPeriodLabel: {color: colors.selectedInk},
    projects: {maxHeight: 176},
    footer: {
      paddingHorizontal: 16,
      paddingTop: 12,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
    },
    apply: {
      height: 48,
      borderRadius: 16,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.selectedFill,
    },
    applyLabel: {fontSize: 15, fontWeight: '600', color: colors.selectedInk},
    pressed: {opacity: 0.78},
  })
