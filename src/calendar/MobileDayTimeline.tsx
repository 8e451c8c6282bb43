import {memo, useState} from 'react'
import {type LayoutRectangle, StyleSheet, useWindowDimensions, View} from 'react-native'
import {
  MOBILE_TIMELINE_HOUR_HEIGHT as HOUR_HEIGHT,
  MOBILE_TIMELINE_START_HOUR as START_HOUR,
} from '@/data/calendar/dates'
import type {CalendarItem} from '@/data/calendar/items'
import type {CalendarEvent, Task} from '@/data/types'
import {getMinuteOfDay, minutesToTime} from '@/i18n/clockTimes'
import {useTaskCardNow} from '@/i18n/minuteClock'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {CalendarTimelineCard} from './cards/CalendarTimelineCard'
import {getDayTimeline, getMaxColumns, MIN_CARD_HEIGHT, layOutTimelineCards} from './dayTimeline'
import {GRID_BOTTOM_PADDING, TimelineGrid, type TimelineGridProps} from './TimelineGrid'

/** Card actions shared by the day, week and month views. */
export interface CardHandlers {
  onEdit: (event: CalendarEvent) => void
  onPrepareEvent: (event: CalendarEvent) => void
  onOpenEventNote: (event: CalendarEvent) => void
  onDeleteEvent: (event: CalendarEvent) => void
  onToggleTask: (task: Task) => void | Promise<unknown>
}

interface MobileDayTimelineProps
  extends CardHandlers, Omit<TimelineGridProps, 'endHour' | 'nowTop' | 'scale'> {
  /** Items of all days, not only the selected one. */
  items: readonly CalendarItem[]
  /** Called with the layout of the hour grid within the timeline. */
  onTimelineLayout: (layout: LayoutRectangle) => void
}

/** Height of an hour label. Labels that would overlap the current time are hidden. */
const LABEL_HEIGHT = 16
const TIMES_WIDTH = 44

const useLetterScale = () => Math.max(1, useWindowDimensions().fontScale)

/**
 * Larger text makes a card's lines both taller and more numerous, so the height of an hour grows
 * with the square of the font scale.
 */
export const useTimelineScale = () => useLetterScale() ** 2

/**
 * The timeline of a day. A tap on an empty part creates an event; a long press and drag creates an
 * event of that length.
 */
export const MobileDayTimeline = memo(function MobileDayTimeline({
  selectedDate,
  items,
  onCreate,
  onTimelineLayout,
  onSelectionActiveChange,
  ...handlers
}: MobileDayTimelineProps) {
  const themed = useThemedStyles(timelineStyles)
  const now = new Date(useTaskCardNow())
  const day = getDayTimeline(items, selectedDate, now)
  const {endHour, nowTop} = day
  const [maxColumns, setMaxColumns] = useState(() => getMaxColumns(0))
  const cards = layOutTimelineCards(day.timed, endHour, maxColumns)
  const scale = useTimelineScale()
  const letterScale = useLetterScale()
  const timesWidth = TIMES_WIDTH * letterScale
  // Cards shortly before midnight extend below the last hour line.
  const laneHeight = Math.max(
    (endHour - START_HOUR) * HOUR_HEIGHT * scale + GRID_BOTTOM_PADDING,
    ...cards.map(({top, height}) => (top + height) * scale),
  )
  return (
    <View style={styles.timeline}>
      {day.above.length > 0 && (
        <View style={styles.above}>
          {day.above.map(item => (
            <CalendarTimelineCard
              key={item.id}
              item={item}
              height={MIN_CARD_HEIGHT}
              {...handlers}
            />
          ))}
        </View>
      )}
      <View style={styles.hours} onLayout={({nativeEvent}) => onTimelineLayout(nativeEvent.layout)}>
        <View
          // The cards' labels contain their times.
          aria-hidden
          importantForAccessibility="no-hide-descendants"
          style={{width: timesWidth, height: laneHeight}}
        >
          {Array.from({length: endHour - START_HOUR + 1}, (_, hour) => {
            const top = hour * HOUR_HEIGHT
            if (nowTop !== null && Math.abs(top - nowTop) < LABEL_HEIGHT) return null
            return (
              <Text
                key={hour}
                style={[themed.time, {top: top * scale - (LABEL_HEIGHT / 2) * letterScale}]}
              >
                {minutesToTime((START_HOUR + hour) * 60)}
              </Text>
            )
          })}
        </View>
        <View style={[themed.lane, {height: laneHeight}]}>
          <TimelineGrid
            selectedDate={selectedDate}
            endHour={endHour}
            nowTop={nowTop}
            scale={scale}
            onCreate={onCreate}
            onSelectionActiveChange={onSelectionActiveChange}
          />
          <View
            onLayout={({nativeEvent}) => setMaxColumns(getMaxColumns(nativeEvent.layout.width))}
            style={styles.cards}
          >
            {cards.map(({item, top, height, shown, column, columns, indent}) => (
              <View
                key={item.id}
                style={[
                  themed.slot,
                  {
                    top: top * scale,
                    height: height * scale,
                    left: `${indent || (column / columns) * 100}%`,
                    right: `${(1 - (column + 1) / columns) * 100}%`,
                    marginRight: column + 1 < columns ? 4 : 0,
                  },
                ]}
              >
                <CalendarTimelineCard
                  item={item}
                  height={height * scale}
                  shown={shown * scale}
                  {...handlers}
                />
              </View>
            ))}
          </View>
        </View>
        {nowTop !== null && (
          <View style={[styles.nowPlace, {top: nowTop * scale, width: timesWidth + 2}]}>
            <Text style={themed.nowTime}>{minutesToTime(getMinuteOfDay(now))}</Text>
          </View>
        )}
      </View>
    </View>
  )
})

const styles = StyleSheet.create({
  timeline: {gap: 10},
  above: {marginLeft: 56, marginRight: 4, gap: 8},
  // The first hour label is centered on its line, so half of it is above the grid.
  hours: {marginTop: 8, flexDirection: 'row', gap: 12, paddingRight: 4, paddingBottom: 20},
  cards: {...StyleSheet.absoluteFill, left: 12, pointerEvents: 'box-none'},
  // Centered on the line of the current time; ends 10 points before the grid.
  nowPlace: {
    position: 'absolute',
    left: 0,
    height: 0,
    alignItems: 'flex-end',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
})

const timelineStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    time: {
      position: 'absolute',
      right: 0,
      fontSize: 12,
      lineHeight: LABEL_HEIGHT,
      fontVariant: ['tabular-nums'],
      color: colors.muted,
    },
    lane: {
      flex: 1,
      borderLeftWidth: StyleSheet.hairlineWidth,
      borderLeftColor: colors.border,
    },
    // An opaque background with the card's corner radius: without it, cards below would shine
    // through the translucent card of a past event.
    slot: {
      position: 'absolute',
      borderRadius: 14,
      backgroundColor: colors.background,
    },
    nowTime: {
      paddingHorizontal: 3,
      borderRadius: 6,
      fontSize: 11,
      lineHeight: 15,
      fontVariant: ['tabular-nums'],
      color: colors.rose,
      backgroundColor: colors.background,
    },
  })
