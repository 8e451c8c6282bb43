import Trash2 from 'lucide-react-native/icons/trash-2'
import {type LayoutRectangle, Pressable, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useBackKey} from '@/ui/useBackKey'
import {useModalFocus} from '@/ui/useModalFocus'
import {noteEditorCopy} from '../copy'
import type {PageRect} from '../kit/messages'
import {TOOLBAR_HEIGHT} from '../toolbar/NoteBlocksToolbar'

const WIDTH = 244
const MARGIN = 12
const GAP = 8

interface MenuAnchor {
  /** The button in the editor page that opened the menu, if known. */
  rect?: PageRect
  /** Layout of the sheet's body, and of the editor page inside it. */
  body: LayoutRectangle | null
  page: LayoutRectangle | null
  bottomInset: number
}

/**
 * Returns the menu's position: below the button and right-aligned with it, or above the toolbar if the button's
 * position is unknown.
 */
function getMenuPosition({rect, body, page, bottomInset}: MenuAnchor) {
  if (!rect || !body || !page) return {right: 20, bottom: bottomInset + TOOLBAR_HEIGHT + MARGIN}
  const left = body.x + page.x + rect.right - WIDTH
  const rightmost = Math.max(MARGIN, body.x + body.width - WIDTH - MARGIN)
  return {
    left: Math.min(Math.max(left, MARGIN), rightmost),
    top: body.y + page.y + rect.bottom + GAP,
  }
}

interface AudioActionsMenuProps {
  anchor: MenuAnchor
  onDelete: () => void
  onClose: () => void
}

export function AudioActionsMenu({anchor, onDelete, onClose}: AudioActionsMenuProps) {
  const themed = useThemedStyles(menuStyles)
  const {rose} = useColors()
  const panel = useModalFocus()
  useBackKey(true, onClose)
  return (
    <View style={styles.layer}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={noteEditorCopy.closeAudioActions}
        onPress={onClose}
        style={styles.backdrop}
      />
      <View ref={panel} tabIndex={-1} role="menu" style={[themed.panel, getMenuPosition(anchor)]}>
        <Pressable
          role="menuitem"
          onPress={onDelete}
          style={({pressed}) => [styles.action, pressed && styles.pressed]}
        >
          <Trash2 size={18} color={rose} />
          <Text style={[styles.label, {color: rose}]}>{noteEditorCopy.deleteAudio}</Text>
        </Pressable>
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  layer: {...StyleSheet.absoluteFill, zIndex: 10},
  backdrop: {...StyleSheet.absoluteFill, cursor: 'auto'},
  action: {
    minHeight: 46,
    paddingHorizontal: 14,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  label: {fontSize: 15, fontWeight: '500'},
  pressed: {opacity: 0.7},
})

const menuStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      position: 'absolute',
      width: WIDTH,
      outlineStyle: 'solid',
      outlineWidth: 0,
      borderRadius: 16,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      boxShadow: '0 8px 24px rgba(0, 0, 0, 0.12)',
    },
  })
