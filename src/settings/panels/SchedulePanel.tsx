import CalendarDays from 'lucide-react-native/icons/calendar-days'
import Clock from 'lucide-react-native/icons/clock'
import type {ReactNode} from 'react'
import {ScrollView, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {BooleanRadioControl} from '../controls/BooleanRadioControl'
import {Chip, DayChip, OptionChip} from '../controls/chips'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsRow} from '../controls/SettingsRow'
import {settingsCopy} from '../copy'
import {
  DAILY_LOAD_OPTIONS,
  getTimezoneOffsetLabel,
  SETTINGS_TIMEZONE_PRESETS,
  timezoneName,
  WORKING_DAY_OPTIONS,
} from '../options'
import {hoursText} from '../scheduleSummary'
import type {TimeRangeTarget} from '../TimeRangePickerModal'
import type {PatchSettings} from '../useAccountSettings'
import type {UserSettings} from '../userSettings'

interface SchedulePanelProps {
  settings: UserSettings
  patchSettings: PatchSettings
  onOpenTimePicker: (target: TimeRangeTarget) => void
  /**
   * Set until the settings are loaded. Changing a working day earlier would overwrite the stored
   * week with the defaults.
   */
  disabled: boolean
}

/** Older app versions stored more load values; maps them to the current three. */
const toDailyLoadOption = (load: string) =>
  load === '2h' || load === '4h' ? '4h' : load === '10h' || load === '12h' ? '12h' : '8h'

export function SchedulePanel(props: SchedulePanelProps) {
  const {disabled} = props
  return (
    <View
      // `inert` disables keyboard access in browsers.
      {...({inert: disabled} as object)}
      aria-hidden={disabled}
      style={disabled && styles.disabled}
    >
      <ScheduleGroup {...props} />
    </View>
  )
}

function ScheduleGroup({settings, patchSettings, onOpenTimePicker}: SchedulePanelProps) {
  const {groups, schedule, values, dailyLoad, weekdaysShort} = settingsCopy
  const {workingDays, weekStartsOn, timeFormat, breakEnabled} = settings
  const save = (change: Partial<UserSettings>) => void patchSettings(change)
  const toggleDay = (day: string) =>
    save({
      workingDays: workingDays.includes(day)
        ? workingDays.filter(other => other !== day)
        : [...workingDays, day],
    })
  return (
    <SettingsGroup title={groups.schedule}>
      <TimezonePicker value={settings.timezone} onChange={timezone => save({timezone})} />
      <SettingsRow
        icon={CalendarDays}
        title={schedule.weekStartsOn}
        right={
          <Choice
            label={schedule.weekStartsOn}
            value={weekStartsOn}
            options={[
              {label: values.monday, value: 'monday'},
              {label: values.sunday, value: 'sunday'},
            ]}
            onChange={day => save({weekStartsOn: day})}
          />
        }
      />
      <SettingsRow
        icon={Clock}
        title={schedule.timeFormat}
        right={
          <Choice
            label={schedule.timeFormat}
            value={timeFormat}
            options={[
              {label: values.twentyFourHour, value: '24h'},
              {label: values.twelveHour, value: '12h'},
            ]}
            onChange={format => save({timeFormat: format})}
          />
        }
      />
      <ScheduleBlock title={schedule.workingDays}>
        <View role="group" aria-label={schedule.workingDays} style={styles.days}>
          {WORKING_DAY_OPTIONS.map(day => (
            <DayChip
              key={day}
              label={weekdaysShort[day]}
              selected={workingDays.includes(day)}
              onPress={() => toggleDay(day)}
            />
          ))}
        </View>
      </ScheduleBlock>
      <SettingsRow
        icon={Clock}
        title={schedule.workTime}
        value={hoursText(settings.workTimeStart, settings.workTimeEnd)}
        onPress={() => onOpenTimePicker('work')}
      />
      <SettingsRow
        icon={Clock}
        title={schedule.breakTime}
        right={
          <View style={styles.breakControls}>
            {breakEnabled && (
              <Chip
                label={hoursText(settings.breakTimeStart, settings.breakTimeEnd)}
                onPress={() => onOpenTimePicker('break')}
              />
            )}
            <BooleanRadioControl
              accessibilityLabel={schedule.breakTime}
              value={Boolean(breakEnabled)}
              onChange={isOn => save({breakEnabled: isOn})}
            />
          </View>
        }
      />
      <ScheduleBlock title={schedule.dailyLoad}>
        <Choice
          label={schedule.dailyLoad}
          value={toDailyLoadOption(settings.preferredDailyLoad)}
          options={DAILY_LOAD_OPTIONS.map(({labelKey, value}) => ({
            label: dailyLoad[labelKey],
            value,
          }))}
          onChange={load => save({preferredDailyLoad: load})}
        />
      </ScheduleBlock>
    </SettingsGroup>
  )
}

interface TimezonePickerProps {
  value: string
  onChange: (timezone: string) => void
}

function TimezonePicker({value, onChange}: TimezonePickerProps) {
  const themed = useThemedStyles(scheduleStyles)
  const {timezone} = settingsCopy.schedule
  return (
    <ScheduleBlock title={timezone}>
      <Text style={themed.zone}>{`${timezoneName(value)} ${getTimezoneOffsetLabel(value)}`}</Text>
      <ScrollView
        horizontal
        role="radiogroup"
        aria-label={timezone}
        showsHorizontalScrollIndicator={false}
        style={styles.strip}
        contentContainerStyle={styles.stripContent}
      >
        {SETTINGS_TIMEZONE_PRESETS.map(preset => (
          <OptionChip
            key={preset.value}
            label={preset.label}
            selected={preset.value === value}
            onPress={() => onChange(preset.value)}
          />
        ))}
      </ScrollView>
    </ScheduleBlock>
  )
}

interface ChoiceProps {
  label: string
  value: string
  options: readonly {label: string; value: string}[]
  onChange: (value: string) => void
}

const Choice = ({label, value, options, onChange}: ChoiceProps) => (
  <View role="radiogroup" aria-label={label} style={styles.chips}>
    {options.map(option => (
      <OptionChip
        key={option.value}
        label={option.label}
        selected={option.value === value}
        onPress={() => onChange(option.value)}
      />
    ))}
  </View>
)

function ScheduleBlock({title, children}: {title: string; children: ReactNode}) {
  const themed = useThemedStyles(scheduleStyles)
  return (
    <View style={themed.block}>
      <Text style={themed.title}>{title}</Text>
      {children}
    </View>
  )
}

const styles = StyleSheet.create({
  disabled: {opacity: 0.45, pointerEvents: 'none'},
  chips: {flexDirection: 'row', flexWrap: 'wrap', gap: 6},
  // A small gap, so that the week fits in one line on most phones.
  days: {flexDirection: 'row', flexWrap: 'wrap', columnGap: 3, rowGap: 6},
  breakControls: {alignItems: 'flex-end', gap: 8},
  // Cancels the card's padding: the list is cut off at the card's edge, which shows that it
  // scrolls.
  strip: {marginHorizontal: -14, flexGrow: 0},
  stripContent: {paddingHorizontal: 14, gap: 6},
})

const scheduleStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    block: {
      paddingHorizontal: 14,
      paddingVertical: 12,
      gap: 8,
      borderBottomWidth: StyleSheet.hairlineWidth,
      borderBottomColor: colors.border,
    },
    title: {fontSize: 15, lineHeight: 20, fontWeight: '500', color: colors.ink},
    zone: {fontSize: 13, lineHeight: 18, color: colors.muted},
  })
