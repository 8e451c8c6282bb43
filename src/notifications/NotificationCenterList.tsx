/*
 * Turns day groups into one flat list of headings and notification rows and renders it inside the
 * sheet's scroll view. Rows carry flags for their place in the day and for danger, from which the
 * styles draw each day as one rounded card. Reaching the end is only reported to the parent, which
 * decides whether to load more.
 */
import type {ReactElement} from 'react'
import {StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {relativeDayLabel} from '@/i18n/dates'
import {ListCell} from '@/ui/rows/ListCell'
import {isNearEnd} from '@/ui/listTools/isNearEnd'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useSheetScrollRenderer} from '@/ui/useSheetScrollRenderer'
import {WindowedList} from '@/ui/rows/WindowedList'
import {buildNotificationCenterRows, type NotificationCenterRow} from './notificationCenterRows'
import {NotificationItem, type NotificationItemProps} from './NotificationItem'
import type {NotificationDayGroup} from './notificationGroups'

/**
 * Takes the props of NotificationItem except the notification itself, which comes from the row.
 * The component gathers them in `item` and passes them unchanged to each notification.
 */
interface CenterListProps extends Omit<NotificationItemProps, 'notification'> {
  groups: readonly NotificationDayGroup[]
  /** Rendered below the last row. */
  footer?: ReactElement
  /** Called when the user scrolls near the end of the list. */
  onNearEnd: () => void
}

const NEAR_END = 140

/** The virtualized list of notifications, grouped by day. */
export function NotificationCenterList({groups, footer, onNearEnd, ...item}: CenterListProps) {
  const styles = useThemedStyles(listStyles)
  const insets = useSafeAreaInsets()
  const renderScrollView = useSheetScrollRenderer()
  // The order of the row styles matters, as later ones override earlier ones: `danger` comes last
  // to recolor the borders set by `block` and `last`. A day's only notification is both first and
  // last, and so gets all four rounded corners.
  return (
    <WindowedList
      data={buildNotificationCenterRows(groups)}
      keyExtractor={getRowKey}
      getItemType={getRowType}
      renderItem={({item: row}) =>
        row.kind === 'day' ? (
          <DayHeading row={row} />
        ) : (
          <View
            style={[
              styles.block,
              row.isFirst && styles.first,
              row.isLast && styles.last,
              row.danger && styles.danger,
            ]}
          >
            <NotificationItem notification={row.notification} {...item} />
          </View>
        )
      }
      CellRendererComponent={ListCell}
      renderScrollComponent={renderScrollView}
      ListFooterComponent={footer}
      contentContainerStyle={{paddingHorizontal: 16, paddingBottom: insets.bottom + 16}}
      showsVerticalScrollIndicator={false}
      // Don't keep the scroll position when a notification is added at the top, so that the user
      // sees it.
      maintainVisibleContentPosition={positionMaintenanceOff}
      onScroll={event => {
        // Can fire on many scroll events while the user stays near the end, so the parent has to
        // ignore repeats.
        if (isNearEnd(event, NEAR_END)) onNearEnd()
      }}
    />
  )
}

/**
 * Defined outside the component, like the two functions below, so that the list gets the same
 * references on every render.
 */
const positionMaintenanceOff = {disabled: true}
const getRowKey = ({key}: NotificationCenterRow) => key
/**
 * Tells headings and notifications apart for the list, since their layouts differ.
 */
const getRowType = ({kind}: NotificationCenterRow) => kind

/**
 * The intersection narrows the row union to its heading member, which has `day` and `count`.
 */
function DayHeading({row}: {row: NotificationCenterRow & {kind: 'day'}}) {
  const styles = useThemedStyles(listStyles)
  const label = relativeDayLabel(row.day)
  // Read out as one element: with the label Today and three notifications, a screen reader gets
  // "Today: 3", while the screen shows TODAY and a badge.
  return (
    <View
      accessible
      accessibilityRole="header"
      accessibilityLabel={`${label}: ${row.count}`}
      style={styles.heading}
    >
      <Text style={styles.day}>{label.toUpperCase()}</Text>
      <View style={styles.line} />
      <View style={styles.count}>
        <Text style={styles.countText}>{row.count}</Text>
      </View>
    </View>
  )
}

/**
 * `block` draws the sides and a hairline below, which separates neighboring rows. It sets no top
 * width, so the top color is visible only on a row that also has `first`. `last` replaces the
 * hairline with a full border and adds the gap before the next day. Hidden overflow clips a row's
 * content to the rounded corners.
 */
const listStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
      paddingTop: 16,
      paddingBottom: 8,
    },
    day: {fontSize: 11, lineHeight: 15, fontWeight: '600', letterSpacing: 0.6, color: colors.muted},
    line: {flex: 1, height: StyleSheet.hairlineWidth, backgroundColor: colors.border},
    count: {
      minWidth: 22,
      height: 20,
      paddingHorizontal: 7,
      borderRadius: 10,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.amberSoft,
    },
    countText: {fontSize: 11, lineHeight: 15, fontWeight: '600', color: colors.amber},
    block: {
      overflow: 'hidden',
      borderLeftWidth: 1,
      borderRightWidth: 1,
      borderBottomWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.cream,
      borderLeftColor: colors.cream,
      borderRightColor: colors.cream,
      borderBottomColor: colors.border,
    },
    first: {borderTopWidth: 1, borderTopLeftRadius: 18, borderTopRightRadius: 18},
    last: {
      marginBottom: 10,
      borderBottomWidth: 1,
      borderBottomColor: colors.cream,
      borderBottomLeftRadius: 18,
      borderBottomRightRadius: 18,
    },
    danger: {
      borderTopColor: colors.roseSoft,
      borderLeftColor: colors.roseSoft,
      borderRightColor: colors.roseSoft,
      borderBottomColor: colors.roseSoft,
    },
  })
