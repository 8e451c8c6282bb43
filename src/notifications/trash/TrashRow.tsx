import ChevronRight from 'lucide-react-native/icons/chevron-right'
import {Pressable, StyleSheet, View} from 'react-native'
import {TruncatedText} from '@/ui/TruncatedText'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {RecordKindIcon} from '../hub/RecordKindIcon'
import type {TrashItem} from './api'
import {trashCopy} from './copy'
import {getTrashItemTitle, trashDateLabels} from './itemTexts'

interface TrashRowProps {
  item: TrashItem
  onPress: (item: TrashItem) => void
}

export function TrashRow({item, onPress}: TrashRowProps) {
  const {faint} = useColors()
  const styles = useThemedStyles(rowStyles)
  const {kind, resource, id, context} = item
  const {deletedLabel, purgeLabel} = trashDateLabels(item.deletedAt)
  const type = trashCopy.types[kind]
  const title = getTrashItemTitle(item)
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={trashCopy.itemA11y(type, title, deletedLabel, purgeLabel)}
      testID={`trash-item-${resource}-${id}`}
      onPress={() => onPress(item)}
      style={({pressed}) => [styles.row, pressed && {opacity: 0.7}]}
    >
      <RecordKindIcon kind={kind} />
      <View style={styles.texts}>
        <TruncatedText numberOfLines={1} style={styles.title}>
          {title}
        </TruncatedText>
        <TruncatedText numberOfLines={1} style={styles.text}>
          {type} · {context ?? trashCopy.personal}
        </TruncatedText>
        <TruncatedText numberOfLines={1} style={[styles.text, styles.deleted]}>
          {deletedLabel}
        </TruncatedText>
        <TruncatedText numberOfLines={2} style={styles.text}>
          {purgeLabel}
        </TruncatedText>
      </View>
      <ChevronRight size={18} color={faint} />
    </Pressable>
  )
}

const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      marginBottom: 8,
      padding: 12,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    texts: {flex: 1, minWidth: 0},
    title: {fontSize: 15, lineHeight: 20, fontWeight: '700', color: colors.ink},
    text: {marginTop: 1, fontSize: 12, lineHeight: 17, color: colors.muted},
    deleted: {color: colors.rose},
  })
