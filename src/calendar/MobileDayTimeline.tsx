import {type ComponentRef, memo, type ReactNode, useEffect, useRef, useState} from 'react'
import {type LayoutRectangle, StyleSheet, useWindowDimensions, View} from 'react-native'
import {
  GestureDetector,
  useExclusiveGestures,
  usePanGesture,
  useTapGesture,
} from 'react-native-gesture-handler'
import Svg, {Path} from 'react-native-svg'
import type {CalendarEvent, Task} from '@/data/types'
import type {EventEditorDraft} from '@/editors/types'
import {minuteOfDay, minutesToTime} from '@/i18n/clockTimes'
import {startOfDay} from '@/i18n/dates'
import {useTaskCardNow} from '@/i18n/minuteClock'
import {holdScroll} from '@/ui/holdScroll'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {CalendarTimelineCard} from './cards/CalendarTimelineCard'
import {
  MOBILE_TIMELINE_HOUR_HEIGHT as HOUR_HEIGHT,
  MOBILE_TIMELINE_START_HOUR as START_HOUR,
} from './dates'
import type {CalendarItem} from './items'
import {
  getDayTimeline,
  getDraftTimes,
  getTappedSlot,
  heightOf,
  isSameSelection,
  MIN_CARD_HEIGHT,
  placeCards,
  selectTimeline,
  type TimelineSelection,
} from './timeline'

/** What the cards of every view do. */
export interface CardHandlers {
  onEdit: (event: CalendarEvent) => void
  onPrepareEvent: (event: CalendarEvent) => void
  onOpenEventNote: (event: CalendarEvent) => void
  onDeleteEvent: (event: CalendarEvent) => void
  onToggleTask: (task: Task) => void
}

interface MobileDayTimelineProps extends CardHandlers {
  selectedDate: Date
  /** Of any days. */
  items: readonly CalendarItem[]
  /** A tap names the half hour, a drawn range comes as a draft of the day. */
  onCreate: (date: Date, draft?: EventEditorDraft) => void
  /** Of the hours, within the timeline. */
  onTimelineLayout: (layout: LayoutRectangle) => void
  /** While a range is drawn, nothing may scroll. */
  onSelectionActiveChange: (active: boolean) => void
}

/** Before the cards, and of each one that another would hide. */
const CARD_INSET = 12
const STRIP = 28
/** Of an hour's label, which makes room for the present time. */
const LABEL_HEIGHT = 16
/** Below the last line, so that it isn't cut. */
const FOOT = 12
const TIMES_WIDTH = 44

const useLetterScale = () => Math.max(1, useWindowDimensions().fontScale)

/** Larger letters make a card's lines higher and also more, so its hour grows for both. */
export const useTimelineScale = () => useLetterScale() ** 2

/** A day by its hours. A tap on the empty part makes an event, a press and a drag one of that length. */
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
  const cards = placeCards(day.timed, endHour)
  const scale = useTimelineScale()
  const letterScale = useLetterScale()
  const timesWidth = TIMES_WIDTH * letterScale
  // A card shortly before midnight hangs over the last line.
  const laneHeight = Math.max(
    (endHour - START_HOUR) * HOUR_HEIGHT * scale + FOOT,
    ...cards.map(({top, height}) => (top + height) * scale),
  )
  return (
    <View style={styles.timeline}>
      {day.untimed.length > 0 && (
        <View style={styles.untimed}>
          {day.untimed.map(item => (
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
        <View style={{width: timesWidth, height: laneHeight}}>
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
          <Grid
            selectedDate={selectedDate}
            endHour={endHour}
            nowTop={nowTop}
            scale={scale}
            onCreate={onCreate}
            onSelectionActiveChange={onSelectionActiveChange}
          />
          {cards.map(({item, top, height, hidden}) => (
            <Slot
              key={item.id}
              place={{top: top * scale, height: height * scale, left: CARD_INSET + hidden * STRIP}}
            >
              <CalendarTimelineCard item={item} height={height * scale} {...handlers} />
            </Slot>
          ))}
        </View>
        {nowTop !== null && (
          <View style={[styles.nowPlace, {top: nowTop * scale, width: timesWidth + 2}]}>
            <Text style={themed.nowTime}>{minutesToTime(minuteOfDay(now))}</Text>
          </View>
        )}
      </View>
    </View>
  )
})

interface SlotProps {
  place: {top: number; height: number; left: number}
  children: ReactNode
}

/** In large letters a card may be longer than its time, and the next one lies over its end. */
function Slot({place, children}: SlotProps) {
  const themed = useThemedStyles(timelineStyles)
  const isLarge = useLargeText()
  const [isHeld, setIsHeld] = useState(false)
  const letGo = () => setIsHeld(false)
  return (
    <View
      onTouchStart={isLarge ? () => setIsHeld(true) : undefined}
      onTouchEnd={letGo}
      onTouchCancel={letGo}
      style={[themed.slot, place, isHeld && styles.inFront]}
    >
      {children}
    </View>
  )
}

type GridProps = Pick<
  MobileDayTimelineProps,
  'selectedDate' | 'onCreate' | 'onSelectionActiveChange'
> & {endHour: number; nowTop: number | null; scale: number}

/** The empty part of the day, below the cards. */
function Grid({
  selectedDate,
  endHour,
  nowTop,
  scale,
  onCreate,
  onSelectionActiveChange,
}: GridProps) {
  const themed = useThemedStyles(timelineStyles)
  const {grid, gesture, selection} = useGridGestures({
    selectedDate,
    endHour,
    scale,
    onCreate,
    onSelectionActiveChange,
  })
  const height = (endHour - START_HOUR) * HOUR_HEIGHT * scale
  return (
    <GestureDetector gesture={gesture} touchAction="pan-y">
      <View
        ref={grid}
        testID="calendar-timeline-grid"
        collapsable={false}
        style={{height: height + FOOT}}
      >
        <HourLines hours={endHour - START_HOUR} height={HOUR_HEIGHT * scale} />
        {nowTop !== null && (
          <View style={[themed.nowLine, {top: nowTop * scale}]}>
            <View style={themed.nowDot} />
          </View>
        )}
        {selection && <Selection {...selection} scale={scale} />}
      </View>
    </GestureDetector>
  )
}

/** Two paths take the place of a view for each line. */
const HourLines = memo(function HourLines({hours, height}: {hours: number; height: number}) {
  const {border} = useColors()
  const line = (hour: number) => `M0 ${hour * height + 0.5}H4000`
  const halves = Array.from({length: hours}, (_, hour) => line(hour + 0.5))
  return (
    <Svg width="100%" height={hours * height + 1} pointerEvents="none">
      <Path d={Array.from({length: hours + 1}, (_, hour) => line(hour)).join('')} stroke={border} />
      <Path d={halves.join('')} stroke={border} strokeDasharray="3 4" />
    </Svg>
  )
})

function Selection({startMinutes, endMinutes, scale}: TimelineSelection & {scale: number}) {
  const themed = useThemedStyles(timelineStyles)
  const top = heightOf(startMinutes - START_HOUR * 60) * scale
  return (
    <View style={[styles.selection, {top, height: heightOf(endMinutes - startMinutes) * scale}]}>
      <Text numberOfLines={1} style={themed.selectionTimes}>
        {`${minutesToTime(startMinutes)}–${minutesToTime(endMinutes)}`}
      </Text>
    </View>
  )
}

type GridGestures = Omit<GridProps, 'nowTop'>

function useGridGestures({
  selectedDate,
  endHour,
  scale,
  onCreate,
  onSelectionActiveChange,
}: GridGestures) {
  const grid = useRef<ComponentRef<typeof View>>(null)
  const anchor = useRef<number>(null)
  const drawn = useRef<TimelineSelection>(null)
  const [selection, setSelection] = useState<TimelineSelection | null>(null)
  const report = useLatestCallback(onSelectionActiveChange)

  const draw = (y: number) => {
    if (anchor.current === null) return
    const next = selectTimeline(anchor.current, y, endHour)
    if (isSameSelection(drawn.current, next)) return
    drawn.current = next
    setSelection(next)
  }
  const clear = useLatestCallback(() => {
    anchor.current = null
    drawn.current = null
    setSelection(null)
    report(false)
  })
  const day = selectedDate.getTime()
  useEffect(() => clear, [day, clear])

  useEffect(() => {
    if (grid.current) return holdScroll(grid.current, () => anchor.current !== null)
  }, [])

  const pan = usePanGesture({
    disableReanimated: true,
    activateAfterLongPress: 400,
    maxPointers: 1,
    onActivate: ({y}) => {
      anchor.current = y / scale
      report(true)
      draw(y / scale)
    },
    onUpdate: ({y}) => draw(y / scale),
    onDeactivate: ({canceled}) => {
      const done = drawn.current
      clear()
      if (!done || canceled) return
      const date = startOfDay(selectedDate)
      onCreate(date, {date, ...getDraftTimes(done), allDay: false})
    },
    onFinalize: () => {
      if (anchor.current !== null) clear()
    },
  })
  const tap = useTapGesture({
    disableReanimated: true,
    maxDuration: 350,
    onActivate: ({y}) => onCreate(getTappedSlot(y / scale, selectedDate, endHour)),
  })
  return {grid, gesture: useExclusiveGestures(pan, tap), selection}
}

const styles = StyleSheet.create({
  timeline: {gap: 10},
  untimed: {marginLeft: 56, marginRight: 4, gap: 8},
  // The first time stands level with its line, and half above it.
  hours: {marginTop: 8, flexDirection: 'row', gap: 12, paddingRight: 4, paddingBottom: 20},
  inFront: {zIndex: 1},
  selection: {
    position: 'absolute',
    left: 8,
    right: 0,
    paddingHorizontal: 8,
    paddingTop: 3,
    borderRadius: 7,
    borderWidth: 1,
    borderColor: 'rgba(199, 120, 42, 0.72)',
    backgroundColor: 'rgba(199, 120, 42, 0.20)',
    overflow: 'hidden',
    pointerEvents: 'none',
  },
  // Its middle stands on the line, its end 10 points before the lane.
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
    // As round as its card: what lies under an event that is over would shine through the pale text.
    slot: {
      position: 'absolute',
      right: 0,
      borderRadius: 14,
      backgroundColor: colors.background,
    },
    nowLine: {
      position: 'absolute',
      left: 0,
      right: 0,
      height: 1,
      backgroundColor: colors.rose,
      pointerEvents: 'none',
    },
    nowDot: {
      position: 'absolute',
      left: -3.5,
      top: -3,
      width: 7,
      height: 7,
      borderRadius: 3.5,
      backgroundColor: colors.rose,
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
    selectionTimes: {
      fontSize: 10,
      lineHeight: 12,
      fontVariant: ['tabular-nums'],
      color: colors.amber,
    },
  })
