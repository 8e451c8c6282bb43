import {type ComponentRef, useEffect, useRef, useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {
  GestureDetector,
  useExclusiveGestures,
  usePanGesture,
  useTapGesture,
} from 'react-native-gesture-handler'
import {
  MOBILE_TIMELINE_HOUR_HEIGHT as HOUR_HEIGHT,
  MOBILE_TIMELINE_START_HOUR as START_HOUR,
} from '@/data/calendar/dates'
import type {EventEditorDraft} from '@/editors/types'
import {minutesToTime} from '@/i18n/clockTimes'
import {startOfDay} from '@/i18n/dates'
import {preventTouchScroll} from '@/ui/preventTouchScroll'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {HourLines} from './HourLines'
import {
  getDraftTimes,
  getTappedSlot,
  minutesToHeight,
  isSameSelection,
  getTimelineSelection,
  type TimelineSelection,
} from './dayTimeline'

/** Space below the last line, so that it isn't clipped. */
export const GRID_BOTTOM_PADDING = 12

export interface TimelineGridProps {
  selectedDate: Date
  /** The hour of the grid's last line. */
  endHour: number
  nowTop: number | null
  scale: number
  /** Called with the tapped half hour, or with the day and a draft of the dragged range. */
  onCreate: (date: Date, draft?: EventEditorDraft) => void
  /** Called with true while a range is dragged, so that the parent can turn off scrolling. */
  onSelectionActiveChange: (active: boolean) => void
}

/** The hour grid behind the cards. Taps and drags on it create events. */
export function TimelineGrid({
  selectedDate,
  endHour,
  nowTop,
  scale,
  onCreate,
  onSelectionActiveChange,
}: TimelineGridProps) {
  const themed = useThemedStyles(gridStyles)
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
        style={{height: height + GRID_BOTTOM_PADDING}}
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

function Selection({startMinutes, endMinutes, scale}: TimelineSelection & {scale: number}) {
  const themed = useThemedStyles(gridStyles)
  const top = minutesToHeight(startMinutes - START_HOUR * 60) * scale
  return (
    <View
      style={[styles.selection, {top, height: minutesToHeight(endMinutes - startMinutes) * scale}]}
    >
      <Text numberOfLines={1} style={themed.selectionTimes}>
        {`${minutesToTime(startMinutes)}–${minutesToTime(endMinutes)}`}
      </Text>
    </View>
  )
}

function useGridGestures({
  selectedDate,
  endHour,
  scale,
  onCreate,
  onSelectionActiveChange,
}: Omit<TimelineGridProps, 'nowTop'>) {
  const grid = useRef<ComponentRef<typeof View>>(null)
  const anchor = useRef<number>(null)
  const drawn = useRef<TimelineSelection>(null)
  const [selection, setSelection] = useState<TimelineSelection | null>(null)
  const report = useLatestCallback(onSelectionActiveChange)

  const draw = (y: number) => {
    if (anchor.current === null) return
    const next = getTimelineSelection(anchor.current, y, endHour)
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
    if (grid.current) return preventTouchScroll(grid.current, () => anchor.current !== null)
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
})

const gridStyles = (colors: ThemePalette) =>
  StyleSheet.create({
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
    selectionTimes: {
      fontSize: 10,
      lineHeight: 12,
      fontVariant: ['tabular-nums'],
      color: colors.amber,
    },
  })
