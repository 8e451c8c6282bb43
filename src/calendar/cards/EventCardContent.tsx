import Calendar from 'lucide-react-native/icons/calendar'
import MapPin from 'lucide-react-native/icons/map-pin'
import Users from 'lucide-react-native/icons/users'
import {StyleSheet, View} from 'react-native'
import type {CalendarEventItem, CalendarItemSource} from '@/data/calendar/items'
import {CalendarEventProvider} from '@/data/types'
import {SyncStatusBadge} from '@/tasks/SyncStatusBadge'
import {silentTextProps} from '@/ui/descriptionProps'
import {BrandMark} from '@/ui/marks/BrandMark'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import type {CardDensity} from './eventCardAppearance'

/** Minimum card widths for showing the location and the source in a single line. */
const MIN_WIDTH_FOR_LOCATION = 280
const MIN_WIDTH_FOR_SOURCE = 320

/** Counts the attendees, without people who have left the workspace: the event still lists them. */
export function countAttendees({raw, workspace}: CalendarEventItem): number {
  const members = workspace?.members
  const attendees = raw.attendees ?? []
  return members
    ? attendees.filter(id => members.some(({userId}) => userId === id)).length
    : attendees.length
}

interface ContentProps {
  item: CalendarEventItem
  density: CardDensity
  color: string
  times: string
  width: number
  titleLines: number
  isNarrow: boolean
  isPast: boolean
  onOpenConflict: () => void
}

/** The content of an event's card. `density` and `width` determine how much is shown. */
export function EventCardContent({
  item,
  density,
  color,
  times,
  width,
  titleLines,
  isNarrow,
  isPast,
  onOpenConflict,
}: ContentProps) {
  const themed = useThemedStyles(contentStyles)
  const isLarge = useLargeText()
  const {sync} = item.raw
  const attendeeCount = countAttendees(item)
  const title = (
    <View style={[styles.titleLine, density !== 'expanded' && styles.fillLine]}>
      <View style={[styles.dot, titleLines > 1 && styles.firstLine, {backgroundColor: color}]} />
      <TruncatedText
        {...silentTextProps}
        numberOfLines={titleLines}
        style={[themed.title, isPast && themed.pastTitle]}
      >
        {item.title}
      </TruncatedText>
      <SyncStatusBadge compact sync={sync} onPress={onOpenConflict} />
    </View>
  )
  const time = (text: string) => (
    <TruncatedText {...silentTextProps} numberOfLines={1} style={themed.time}>
      {text}
    </TruncatedText>
  )
  // Show only the title: the card's position already indicates the time.
  if (isNarrow && density !== 'expanded' && !isLarge)
    return <View style={styles.line}>{title}</View>
  const start = times.split(/\s*[-–—]/)[0] || times
  if (density === 'chip') {
    return (
      <View style={styles.line}>
        <Text {...silentTextProps} numberOfLines={1} style={themed.start}>
          {start}
        </Text>
        {title}
      </View>
    )
  }
  if (density === 'compact') {
    return (
      <View style={styles.line}>
        {title}
        {time(times)}
      </View>
    )
  }
  if (density === 'balanced' && !isLarge) {
    return (
      <View style={styles.line}>
        {title}
        {time(times)}
        <CalendarAttendeeCount compact count={attendeeCount} isPast={isPast} />
        {width >= MIN_WIDTH_FOR_LOCATION && (
          <EventLocation compact name={item.location} maxWidth={Math.max(92, width / 5)} />
        )}
        {width >= MIN_WIDTH_FOR_SOURCE && (
          <CalendarSourceMarker externalSource={item.externalSource} isPast={isPast} />
        )}
      </View>
    )
  }
  const hasAside =
    !isNarrow && (attendeeCount > 0 || Boolean(item.location) || item.externalSource !== null)
  // With large text, title and location don't fit side by side, so stack them.
  const isStacked = isLarge && Boolean(item.location)
  return (
    <View style={[styles.line, styles.expanded, isStacked && styles.stacked]}>
      <View style={[styles.main, isStacked && styles.stackedMain]}>
        {title}
        {time(isNarrow ? start : times)}
      </View>
      {hasAside && (
        <View
          style={[
            styles.aside,
            {maxWidth: Math.max(116, width / 4)},
            isStacked && styles.stackedAside,
          ]}
        >
          <View style={[styles.asideTop, isStacked && styles.stackedFacts]}>
            <CalendarAttendeeCount count={attendeeCount} isPast={isPast} />
            <EventLocation name={item.location} />
          </View>
          <CalendarSourceMarker externalSource={item.externalSource} isPast={isPast} />
        </View>
      )}
    </View>
  )
}

interface EventLocationProps {
  name: string | null
  compact?: boolean
  maxWidth?: number
}

function EventLocation({name, compact = false, maxWidth}: EventLocationProps) {
  const themed = useThemedStyles(contentStyles)
  const {muted} = useColors()
  if (!name) return null
  return (
    <View
      style={[styles.fact, compact && styles.shrinksFirst, maxWidth !== undefined && {maxWidth}]}
    >
      <TruncatedText {...silentTextProps} numberOfLines={1} style={themed.fact}>
        {name}
      </TruncatedText>
      <MapPin size={compact ? 12 : 13} color={muted} style={styles.icon} />
    </View>
  )
}

interface CalendarAttendeeCountProps {
  count: number
  compact?: boolean
  isPast?: boolean
}

export function CalendarAttendeeCount({count, compact = false}: CalendarAttendeeCountProps) {
  const themed = useThemedStyles(contentStyles)
  const {muted} = useColors()
  if (count <= 0) return null
  return (
    <View style={styles.fact}>
      <Users size={compact ? 12 : 13} color={muted} />
      <Text {...silentTextProps} style={themed.fact}>
        {count}
      </Text>
    </View>
  )
}

interface CalendarSourceMarkerProps {
  externalSource: CalendarItemSource | null
  isPast?: boolean
}

/** Icon of the calendar that the event was imported from. */
export function CalendarSourceMarker({externalSource, isPast = false}: CalendarSourceMarkerProps) {
  const {muted} = useColors()
  if (!externalSource) return null
  const {provider, label} = externalSource
  return (
    <View
      accessible
      role="img"
      aria-label={label}
      style={[styles.source, isPast && styles.pastSource]}
    >
      {provider.toLowerCase() === CalendarEventProvider.Google ? (
        <BrandMark name="google" size={14} />
      ) : (
        <Calendar size={13} color={muted} />
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  line: {
    flexGrow: 1,
    paddingHorizontal: 10,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    pointerEvents: 'box-none',
  },
  expanded: {alignItems: 'stretch', paddingVertical: 9, gap: 10},
  main: {flex: 1, minWidth: 0, gap: 3, pointerEvents: 'box-none'},
  titleLine: {
    flexShrink: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 7,
    pointerEvents: 'box-none',
  },
  fillLine: {flexGrow: 1},
  dot: {width: 4, height: 4, borderRadius: 2, pointerEvents: 'none'},
  firstLine: {alignSelf: 'flex-start', marginTop: 7},
  aside: {
    alignItems: 'flex-end',
    justifyContent: 'space-between',
    pointerEvents: 'none',
  },
  asideTop: {maxWidth: '100%', alignItems: 'flex-end', gap: 2},
  stacked: {flexDirection: 'column', gap: 4},
  stackedMain: {flex: 0, flexBasis: 'auto'},
  stackedAside: {maxWidth: '100%', flexDirection: 'row', gap: 8},
  stackedFacts: {flexShrink: 1, alignItems: 'flex-start'},
  fact: {
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 3,
    pointerEvents: 'none',
  },
  // In a single line, the location shrinks before the event's title does.
  shrinksFirst: {flexShrink: 100_000, minWidth: 44, justifyContent: 'flex-end'},
  // Without this, browsers shrink the icon next to a long text.
  icon: {flexShrink: 0},
  source: {
    width: 16,
    height: 16,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  pastSource: {opacity: 0.65},
})

const contentStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {
      flexShrink: 1,
      fontSize: 14,
      lineHeight: 18,
      fontWeight: '500',
      color: colors.ink,
      pointerEvents: 'none',
    },
    pastTitle: {color: colors.text},
    time: {
      flexShrink: 0,
      fontSize: 12,
      lineHeight: 16,
      fontVariant: ['tabular-nums'],
      color: colors.muted,
      pointerEvents: 'none',
    },
    start: {
      fontSize: 10,
      fontVariant: ['tabular-nums'],
      color: colors.muted,
      pointerEvents: 'none',
    },
    fact: {flexShrink: 1, fontSize: 11, lineHeight: 14, color: colors.muted},
  })
