/*
 * Shows the chat history in a sheet with a search field, grouped by day. The useChatHistory hook
 * holds the query, the loaded sessions and the loading state; the sheet adds a date label and a
 * day group to each session and renders the groups. Typing changes the query in the hook, which
 * supplies the sessions to show. Opening a session is left to the parent, while deleting first
 * waits for the parent and then removes the row from the hook's list. If there are no groups, a
 * placeholder shows whether the list is loading, has failed or is empty.
 */
import ChevronRight from 'lucide-react-native/icons/chevron-right'
import CircleX from 'lucide-react-native/icons/circle-x'
import Clock from 'lucide-react-native/icons/clock'
import Search from 'lucide-react-native/icons/search'
import Trash from 'lucide-react-native/icons/trash-2'
import TriangleAlert from 'lucide-react-native/icons/triangle-alert'
import {useState} from 'react'
import {Pressable, ScrollView, StyleSheet, View} from 'react-native'
import type {AiChatSession} from '@/data/model/aiTypes'
import {ACTIVITY_DAY_KEYS, relativeDayLabel} from '@/i18n/dates'
import {IconButton} from '@/ui/kit/IconButton'
import {TabLoadingState} from '@/ui/loaders/TabLoadingState'
import {AIIcon} from '@/ui/marks/AIIcon'
import {labeledGroupProps} from '@/ui/labeledGroupProps'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text, TextInput} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {aiScreenCopy} from '../copy'
import {SecondaryButton} from '../SecondaryButton'
import {DragSheet} from './DragSheet'
import {sessionDateMeta} from './sessionDateMeta'
import {SheetHead} from './SheetHead'
import {useChatHistory} from './useChatHistory'

/**
 * The sheet takes up 88% of the height, so its exit distance is longer than that of the smaller
 * sheets.
 */
const DRAG = {closeDistance: 76, exitDistance: 620, exitMs: 180}

interface HistorySheetProps {
  visible: boolean
  onClose: () => void
  /**
   * Must reject if the deletion fails. If it resolves, the row is removed from the list.
   */
  onDelete: (sessionId: string) => Promise<void>
  onSelect: (session: AiChatSession) => void
}

/** Lists past conversations by day. They can be searched, opened and deleted. */
export function HistorySheet({visible, onClose, onDelete, onSelect}: HistorySheetProps) {
  const themed = useThemedStyles(historyStyles)
  // The hook is told whether the sheet is visible, because this component can stay mounted while
  // the sheet is closed.
  const history = useChatHistory(visible)
  const {query, setQuery, sessions, isLoading, failure, hasMore, loadMore, remove} = history
  // The group decides under which day a session appears, and the label is the date shown in its
  // row.
  const dated = sessions.map(session => ({session, ...sessionDateMeta(session.updatedAt)}))
  // The day keys set the order of the groups, and days without sessions are left out. Within a
  // day, the sessions keep the order in which the hook returns them.
  const groups = ACTIVITY_DAY_KEYS.map(day => ({
    day,
    entries: dated.filter(({group}) => group === day),
  })).filter(({entries}) => entries.length > 0)

  // Catches the error itself, so the row can call it without waiting for the result.
  const deleteSession = async (sessionId: string) => {
    try {
      await onDelete(sessionId)
      // Runs after the deletion has succeeded. Removing the row earlier would hide a session that
      // still exists if the request failed.
      remove(sessionId)
    } catch {
      // After an error, the row simply stays in the list.
    }
  }
  return (
    <DragSheet
      visible={visible}
      title={aiScreenCopy.history}
      drag={DRAG}
      height="88%"
      onClose={onClose}
      head={
        <SheetHead
          icon={Clock}
          title={aiScreenCopy.history}
          subtitle={aiScreenCopy.historySubtitle}
        />
      }
    >
      <SearchField query={query} onChange={setQuery} />
      <ScrollView
        style={styles.list}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={styles.groups}
      >
        {groups.map(({day, entries}) => (
          <View key={day} style={styles.group}>
            <Text accessibilityRole="header" style={themed.heading}>
              {relativeDayLabel(day)}
            </Text>
            <View style={themed.card}>
              {entries.map(({session, label}, index) => (
                <HistoryRow
                  key={session.id}
                  session={session}
                  date={label}
                  isLast={index === entries.length - 1}
                  onPress={() => onSelect(session)}
                  onDelete={() => void deleteSession(session.id)}
                />
              ))}
            </View>
          </View>
        ))}
        {groups.length === 0 && (
          <NoSessions isLoading={isLoading} failure={failure} hasQuery={query !== ''} />
        )}
        {hasMore && (
          <SecondaryButton label={aiScreenCopy.loadMore} onPress={() => void loadMore()} />
        )}
      </ScrollView>
    </DragSheet>
  )
}

/**
 * The query belongs to the hook and is passed in, so the clear button simply reports an empty
 * string. Only the focus is kept here.
 */
function SearchField({query, onChange}: {query: string; onChange: (query: string) => void}) {
  const themed = useThemedStyles(historyStyles)
  const colors = useColors()
  // Colours the border of the whole field, because the input's own outline is turned off.
  const [isFocused, setFocused] = useState(false)
  return (
    <View style={[themed.search, isFocused && themed.focused]}>
      <Search size={17} color={colors.muted} />
      <TextInput
        accessibilityLabel={aiScreenCopy.findChat}
        value={query}
        onChangeText={onChange}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        placeholder={aiScreenCopy.findChat}
        placeholderTextColor={colors.faint}
        returnKeyType="search"
        style={themed.input}
      />
      {query !== '' && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={aiScreenCopy.clearSearch}
          hitSlop={12}
          onPress={() => onChange('')}
        >
          <CircleX size={18} color={colors.muted} />
        </Pressable>
      )}
    </View>
  )
}

interface HistoryRowProps {
  session: AiChatSession
  /**
   * May be empty. The row then leaves out the date line, and the spoken label is the title without
   * a comma.
   */
  date: string
  /**
   * The last row has no divider, because the card's border already ends the list.
   */
  isLast: boolean
  onPress: () => void
  onDelete: () => void
}

/**
 * The row consists of layers: a pressable fills it from behind, the visible content lets touches
 * through to it, and the delete button lies on top with its own press. This way, no button is
 * nested in another. The visible texts are hidden from screen readers because the pressable's
 * label already contains them.
 */
function HistoryRow({session, date, isLast, onPress, onDelete}: HistoryRowProps) {
  const themed = useThemedStyles(historyStyles)
  const colors = useColors()
  // An empty title gets the default as well, so the row always has a name to show and to read out.
  const title = session.title || aiScreenCopy.untitledConversation
  return (
    <View {...labeledGroupProps(title)} style={[styles.row, !isLast && themed.divided]}>
      {/* Covers the whole row, behind the delete button. */}
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={[title, date].filter(Boolean).join(', ')}
        onPress={onPress}
        style={({pressed}) => [styles.press, pressed && themed.pressed]}
      />
      <View aria-hidden style={styles.session}>
        <AIIcon size={30} />
        <View style={styles.words}>
          <TruncatedText numberOfLines={1} style={themed.title}>
            {title}
          </TruncatedText>
          {date !== '' && <Text style={themed.date}>{date}</Text>}
        </View>
      </View>
      <IconButton
        round
        icon={Trash}
        iconSize={15}
        color={colors.rose}
        accessibilityLabel={aiScreenCopy.deleteChat}
        hitSlop={8}
        onPress={onDelete}
        style={themed.delete}
      />
      <View style={styles.chevron}>
        <ChevronRight size={17} color={colors.faint} />
      </View>
    </View>
  )
}

interface NoSessionsProps {
  isLoading: boolean
  /**
   * A text that is shown as it is, or null if nothing failed.
   */
  failure: string | null
  /**
   * Tells a search without matches from an empty history, which have different texts.
   */
  hasQuery: boolean
}

/**
 * Takes the place of the list while there are no sessions to show. Once there are some, a loading
 * state or failure doesn't replace them.
 */
function NoSessions({isLoading, failure, hasQuery}: NoSessionsProps) {
  const themed = useThemedStyles(historyStyles)
  const colors = useColors()
  // Loading comes first, so neither an earlier failure nor the empty text shows during a new
  // attempt.
  if (isLoading) return <TabLoadingState variant="compact" />
  // The alert role lets screen readers announce the failure at once, while the empty state below
  // waits for a pause.
  if (failure) {
    return (
      <View role="alert" style={styles.empty}>
        <TriangleAlert size={24} color={colors.rose} />
        <Text style={[themed.title, styles.failure]}>{failure}</Text>
      </View>
    )
  }
  // The hint to change the query would make no sense without one, so it is tied to hasQuery.
  return (
    <View aria-live="polite" style={styles.empty}>
      <Search size={24} color={colors.faint} />
      <Text style={themed.title}>
        {hasQuery ? aiScreenCopy.noChatFound : aiScreenCopy.noChatsYet}
      </Text>
      {hasQuery && <Text style={themed.date}>{aiScreenCopy.changeQuery}</Text>}
    </View>
  )
}

/**
 * Styles that don't depend on the theme. The content of the list grows to the full height, which
 * lets the placeholder sit in the middle. The session and the chevron ignore touches; otherwise
 * they would block the pressable behind them.
 */
const styles = StyleSheet.create({
  list: {flex: 1, minHeight: 0},
  groups: {flexGrow: 1, gap: 16, paddingTop: 14, paddingBottom: 8},
  group: {gap: 8},
  row: {
    minHeight: 60,
    paddingHorizontal: 12,
    paddingVertical: 8,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  press: {...StyleSheet.absoluteFill, borderRadius: radii.lg},
  session: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    pointerEvents: 'none',
  },
  chevron: {pointerEvents: 'none'},
  pressed: {opacity: 0.72},
  words: {flex: 1, minWidth: 0, gap: 1},
  empty: {flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: 6, padding: 24},
  failure: {textAlign: 'center'},
})

/**
 * Styles that depend on the palette. The search field has a border even without focus, so focusing
 * it changes the colour and not the layout.
 */
const historyStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    search: {
      minHeight: 44,
      paddingHorizontal: 13,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 9,
    },
    focused: {borderColor: colors.amber},
    input: {
      flex: 1,
      minWidth: 0,
      minHeight: 42,
      fontSize: 14,
      // The container's border shows the focus instead.
      outlineStyle: 'solid',
      outlineWidth: 0,
      color: colors.ink,
    },
    heading: {
      fontSize: 12,
      lineHeight: 16,
      fontWeight: '500',
      textTransform: 'uppercase',
      color: colors.muted,
    },
    card: {
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    divided: {borderBottomWidth: StyleSheet.hairlineWidth, borderBottomColor: colors.border},
    pressed: {backgroundColor: colors.cream},
    title: {fontSize: 14, lineHeight: 19, fontWeight: '500', color: colors.ink},
    date: {fontSize: 12, lineHeight: 16, color: colors.muted},
    delete: {width: 30, height: 30, backgroundColor: colors.roseSoft},
  })
