/*
 * Shows a menu of AI actions for the open note above a dimmed backdrop. The menu does no work
 * itself: a chosen row reports its action to the caller and then asks to be closed. One action can
 * be busy at a time, and while it is, all rows are disabled. Without note content the note actions
 * are disabled too, but the search through all notes stays available, because it doesn't depend on
 * this note.
 */
import Layers from 'lucide-react-native/icons/layers'
import Link from 'lucide-react-native/icons/link'
import ListChecks from 'lucide-react-native/icons/list-checks'
import MessageCircle from 'lucide-react-native/icons/message-circle'
import Search from 'lucide-react-native/icons/search'
import {ActivityIndicator, Pressable, ScrollView, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {ModalWindow} from '@/ui/ModalWindow'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {NoteAIAction} from './actions'
import {noteAiCopy} from './copy'

interface NoteAIPopoverProps {
  visible: boolean
  /** Whether there is anything to work on. */
  hasNoteContent: boolean
  /**
   * Null and undefined both mean that nothing is running; the default turns undefined into null,
   * which the checks for disabled rows rely on.
   */
  busyAction?: NoteAIAction | null
  onClose: () => void
  onSelectAction: (action: NoteAIAction) => void
  /** Without it the menu doesn't offer to search all notes. */
  onOpenNotesAISearch?: () => void
}

/**
 * The name is the prefix of the copy keys, so 'tasks' leads to tasksTitle and tasksDescription.
 * With as const the built keys are checked against noteAiCopy.
 */
const ACTIONS = [
  {id: NoteAIAction.Organize, name: 'organize', Icon: Layers},
  {id: NoteAIAction.ExtractTasks, name: 'tasks', Icon: ListChecks},
  {id: NoteAIAction.Research, name: 'research', Icon: Link},
  {id: NoteAIAction.Chat, name: 'ask', Icon: MessageCircle},
] as const

/** What AI can do with the open note. */
export function NoteAIPopover({
  visible,
  hasNoteContent,
  busyAction = null,
  onClose,
  onSelectAction,
  onOpenNotesAISearch,
}: NoteAIPopoverProps) {
  const themed = useThemedStyles(menuStyles)
  const {top} = useSafeAreaInsets()
  // Wraps a row's action so that the choice is reported first and the menu closes after it, in the
  // same press. It doesn't wait for work that the action starts; progress comes back through
  // busyAction if the menu is opened again.
  const choose = (run: () => void) => () => {
    run()
    onClose()
  }
  // This return has to stay below the hooks, since React needs the same hooks to run on every
  // render, whether the menu is visible or not.
  if (!visible) return null
  // The backdrop comes before the panel, so the panel lies on top and a press on it doesn't close
  // the menu. With no content and nothing busy, the rows from ACTIONS are disabled and show
  // disabledDescription, while the search row can still be pressed.
  return (
    <ModalWindow
      transparent
      visible
      statusBarTranslucent
      navigationBarTranslucent
      animationType="fade"
      onRequestClose={onClose}
    >
      <View style={[styles.layer, {paddingTop: top + 8}]}>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={noteAiCopy.closeMenu}
          // The keyboard has Escape.
          tabIndex={-1}
          onPress={onClose}
          style={styles.backdrop}
        />
        <View role="menu" style={themed.panel}>
          <ScrollView bounces={false} showsVerticalScrollIndicator={false}>
            {ACTIONS.map(({id, name, Icon}) => (
              <MenuRow
                key={id}
                title={noteAiCopy[`${name}Title`]}
                description={
                  hasNoteContent ? noteAiCopy[`${name}Description`] : noteAiCopy.disabledDescription
                }
                Icon={Icon}
                isBusy={id === busyAction}
                disabled={busyAction !== null || !hasNoteContent}
                onPress={choose(() => onSelectAction(id))}
              />
            ))}
            {onOpenNotesAISearch && (
              <MenuRow
                title={noteAiCopy.searchTitle}
                description={noteAiCopy.searchDescription}
                Icon={Search}
                disabled={busyAction !== null}
                onPress={choose(onOpenNotesAISearch)}
              />
            )}
          </ScrollView>
        </View>
      </View>
    </ModalWindow>
  )
}

interface MenuRowProps {
  title: string
  description: string
  Icon: typeof Layers
  /**
   * Busy marks the one row whose action is running; disabled also covers the rows that merely have
   * to wait for it.
   */
  isBusy?: boolean
  disabled: boolean
  onPress: () => void
}

/**
 * A busy row is also disabled by the popover, so it shows the amber background and spinner at
 * reduced opacity.
 */
function MenuRow({title, description, Icon, isBusy = false, disabled, onPress}: MenuRowProps) {
  const themed = useThemedStyles(menuStyles)
  const {ink, amber} = useColors()
  return (
    <Pressable
      role="menuitem"
      aria-busy={isBusy}
      disabled={disabled}
      onPress={onPress}
      style={({pressed}) => [
        styles.row,
        isBusy && themed.busy,
        disabled && styles.disabled,
        pressed && styles.pressed,
      ]}
    >
      <View style={themed.tile}>
        <Icon size={21} strokeWidth={1.9} color={ink} />
      </View>
      <View style={styles.words}>
        <Text numberOfLines={1} style={themed.title}>
          {title}
        </Text>
        <Text numberOfLines={1} style={themed.description}>
          {description}
        </Text>
      </View>
      {isBusy && <ActivityIndicator size="small" color={amber} />}
    </Pressable>
  )
}

/**
 * Styles that don't depend on the theme. The bottom padding of the layer keeps the panel, which is
 * aligned to the bottom, 92 above the edge.
 */
const styles = StyleSheet.create({
  layer: {flex: 1, justifyContent: 'flex-end', paddingHorizontal: 20, paddingBottom: 92},
  backdrop: {
    ...StyleSheet.absoluteFill,
    cursor: 'auto',
    backgroundColor: 'rgba(16, 17, 18, 0.12)',
  },
  row: {
    minHeight: 66,
    paddingHorizontal: 10,
    paddingVertical: 8,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    borderRadius: radii.lg,
  },
  disabled: {opacity: 0.55},
  pressed: {opacity: 0.72},
  words: {flex: 1, minWidth: 0, gap: 2},
})

/**
 * Styles with theme colors, used by both the popover and its rows. The panel is at most 460 high
 * and may shrink further on a short screen, in which case its ScrollView lets the user reach the
 * remaining rows.
 */
const menuStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      alignSelf: 'center',
      width: '100%',
      maxWidth: 460,
      maxHeight: 460,
      flexShrink: 1,
      padding: 6,
      borderRadius: radii.xl,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      elevation: 8,
    },
    busy: {backgroundColor: colors.amberSoft},
    tile: {
      width: 44,
      height: 44,
      borderRadius: 14,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    title: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    description: {fontSize: 13, lineHeight: 18, color: colors.muted},
  })
