/*
 * Shows a small sheet with two actions for the chat, starting a new one and deleting the current
 * one. It holds no state: the parent controls its visibility and handles both actions, including
 * closing the sheet afterwards.
 */
import type {LucideIcon} from 'lucide-react-native'
import Plus from 'lucide-react-native/icons/plus'
import Trash from 'lucide-react-native/icons/trash-2'
import {StyleSheet, View} from 'react-native'
import {Button} from '@/ui/kit/Button'
import {useColors} from '@/ui/theme/ThemeProvider'
import {aiScreenCopy} from '../copy'
import {DragSheet} from './DragSheet'

/**
 * This sheet is short, so a drag of just over 56 points closes it.
 */
const DRAG = {closeDistance: 56, exitDistance: 320, exitMs: 160}

interface ChatMenuSheetProps {
  hasActiveChat: boolean
  visible: boolean
  onClose: () => void
  onDelete: () => void
  onNewChat: () => void
}

export function ChatMenuSheet({
  hasActiveChat,
  visible,
  onClose,
  onDelete,
  onNewChat,
}: ChatMenuSheetProps) {
  const colors = useColors()
  const {chatMenu, newChat, deleteChat} = aiScreenCopy
  // The rows are passed as the head and there are no children, so the sheet can be dragged by its
  // whole content.
  const rows = (
    <View>
      <MenuRow icon={Plus} color={colors.ink} label={newChat} onPress={onNewChat} />
      <MenuRow
        icon={Trash}
        color={colors.rose}
        label={deleteChat}
        disabled={!hasActiveChat}
        onPress={onDelete}
      />
    </View>
  )
  return <DragSheet visible={visible} title={chatMenu} drag={DRAG} onClose={onClose} head={rows} />
}

interface MenuRowProps {
  icon: LucideIcon
  color: string
  label: string
  disabled?: boolean
  onPress: () => void
}

/**
 * The colour becomes the button's ink; the other props, including disabled, go to the button
 * unchanged.
 */
const MenuRow = ({color, ...rest}: MenuRowProps) => (
  <Button
    {...rest}
    tone="plain"
    ink={color}
    iconSize={20}
    disabledOpacity={0.42}
    style={styles.row}
    labelStyle={styles.label}
  />
)

const styles = StyleSheet.create({
  row: {minHeight: 52, paddingHorizontal: 6, justifyContent: 'flex-start', gap: 12},
  label: {fontSize: 15, lineHeight: 20, fontWeight: '500'},
})
