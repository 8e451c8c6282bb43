import Calendar from 'lucide-react-native/icons/calendar'
import {type ReactElement, useMemo, useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {useDataSelector} from '@/data/context'
import {capitalize, formatDate, isSameDay, relativeDayLabel} from '@/i18n/dates'
import {useToday} from '@/i18n/useToday'
import {TaskCardOverlayProvider} from '@/tasks/card/TaskCardOverlayProvider'
import {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {GroupHeading} from '@/ui/listTools/GroupHeading'
import {TabScreenList} from '@/ui/listTools/TabScreenList'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {buildUpcomingItemsByDay, getUpcomingDays} from './upcomingDays'
import {todayCopy} from './copy'
import {getEventItems, getUpcomingTasks} from './todayLists'
import {buildUpcomingRows, getRowItemType, type UpcomingRow} from './todayRows'
import {DayItemCard, type DayItemCardContext} from './views/DayItemCard'
import {QuietSectionState} from './views/QuietSectionState'
import {UpcomingDayStrip} from './views/UpcomingDayStrip'

interface UpcomingViewProps extends Pick<DayItemCardContext, 'taskActions' | 'eventActions'> {
  header: ReactElement
  refresh: () => Promise<void>
}

/** Tasks and events of the next seven days. */
export function UpcomingView({header, refresh, ...actions}: UpcomingViewProps) {
  const today = useToday()
  const days = useMemo(() => getUpcomingDays(today), [today])
  const [selectedDay, selectDay] = useState<string | null>(null)
  const {byDay, calendarEventItemsById, workspaces} = useWeek(days)
  const rows = useMemo(
    () => buildUpcomingRows(days, byDay, selectedDay),
    [days, byDay, selectedDay],
  )
  const cards = {workspaces, calendarEventItemsById, ...actions}
  return (
    <TaskCardOverlayProvider>
      <TabScreenList
        rows={rows}
        renderRow={row => <UpcomingRowView row={row} cards={cards} today={today} />}
        typeOf={getRowItemType}
        header={
          <View style={styles.top}>
            {header}
            <UpcomingDayStrip
              days={days}
              today={today}
              byDay={byDay}
              selectedDay={selectedDay}
              onSelectDay={selectDay}
            />
          </View>
        }
        pullRefresh={usePullRefresh(refresh)}
      />
    </TaskCardOverlayProvider>
  )
}

function useWeek(days: readonly Date[]) {
  const tasks = useDataSelector(data => data.tasks)
  const events = useDataSelector(data => data.events)
  const workspaces = useDataSelector(data => data.workspaces)
  const byDay = useMemo(
    () => buildUpcomingItemsByDay(days, events, getUpcomingTasks(tasks, days)),
    [days, tasks, events],
  )
  const calendarEventItemsById = useMemo(
    () =>
      getEventItems(
        [...byDay.values()].flatMap(day => day.events),
        workspaces,
      ),
    [byDay, workspaces],
  )
  return {byDay, calendarEventItemsById, workspaces}
}

function UpcomingRowView({
  row,
  cards,
  today,
}: {
  row: UpcomingRow
  cards: DayItemCardContext
  today: Date
}) {
  switch (row.kind) {
    case 'card':
      return <DayItemCard row={row} cards={cards} />
    case 'day':
      return (
        <GroupHeading
          label={
            isSameDay(row.day, today)
              ? relativeDayLabel('today')
              : capitalize(formatDate(row.day, {weekday: 'long'}))
          }
          detail={formatDate(row.day, {day: 'numeric', month: 'long'})}
          count={row.count || undefined}
          isFirst={false}
        />
      )
    case 'emptyDay':
      return <QuietSectionState text={todayCopy.upcoming.dayEmpty} />
    case 'calm':
      return <CalmNotice />
  }
}

function CalmNotice() {
  const themed = useThemedStyles(noticeStyles)
  const {amber} = useColors()
  return (
    <View style={themed.notice}>
      <Calendar size={24} color={amber} />
      <Text style={themed.title}>{todayCopy.upcoming.emptyTitle}</Text>
      <Text style={themed.text}>{todayCopy.upcoming.emptyText}</Text>
    </View>
  )
}

const styles = StyleSheet.create({top: {paddingBottom: 4, gap: 12}})

const noticeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    notice: {
      marginTop: 8,
      padding: 20,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      alignItems: 'center',
      gap: 6,
    },
    title: {fontSize: 16, fontWeight: '600', textAlign: 'center', color: colors.ink},
    text: {fontSize: 13, lineHeight: 18, textAlign: 'center', color: colors.muted},
  })
