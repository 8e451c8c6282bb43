import {type ComponentRef, useRef} from 'react'
import {type ScrollView, StyleSheet, View} from 'react-native'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Sheet} from '@/ui/Sheet'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {RecordKindIcon} from '../hub/RecordKindIcon'
import type {TrashItem} from './api'
import {trashCopy} from './copy'
import {getTrashItemTitle, trashDateLabels} from './itemTexts'

interface TrashActionSheetProps {
  visible: boolean
  /** Stays set during the closing animation. */
  item: TrashItem | null
  error: string | null
  restoring: boolean
  onClose: () => void
  onRestore: () => void
}

export function TrashActionSheet({
  visible,
  item,
  error,
  restoring,
  onClose,
  onRestore,
}: TrashActionSheetProps) {
  const scroll = useRef<ComponentRef<typeof ScrollView>>(null)
  return (
    <Sheet
      scrollRef={scroll}
      visible={visible}
      title={trashCopy.sheetTitle}
      testID="trash-action-sheet"
      snapPoints={['60%']}
      contentPaddingBottom="compact"
      showClose={!restoring}
      onClose={() => {
        if (!restoring) onClose()
      }}
      footer={
        <PrimaryButton
          label={trashCopy.restore}
          disabled={restoring}
          loading={restoring}
          onPress={onRestore}
        />
      }
    >
      {item && (
        <ItemDetails
          item={item}
          error={error}
          // On a small screen, the error is below the visible part.
          onErrorShown={() => scroll.current?.scrollToEnd()}
        />
      )}
    </Sheet>
  )
}

interface ItemDetailsProps {
  item: TrashItem
  error: string | null
  onErrorShown: () => void
}

function ItemDetails({item, error, onErrorShown}: ItemDetailsProps) {
  const styles = useThemedStyles(sheetStyles)
  const {kind, context, deletedAt} = item
  const {deletedLabel, purgeLabel} = trashDateLabels(deletedAt)
  return (
    <View style={styles.content}>
      <View style={styles.identity}>
        <RecordKindIcon kind={kind} size={44} />
        <View style={styles.texts}>
          <Text style={styles.type}>{trashCopy.types[kind].toUpperCase()}</Text>
          <TruncatedText numberOfLines={2} style={styles.title}>
            {getTrashItemTitle(item)}
          </TruncatedText>
          <TruncatedText numberOfLines={1} style={styles.text}>
            {context ?? trashCopy.personal}
          </TruncatedText>
        </View>
      </View>
      <View
        accessible
        accessibilityLabel={`${deletedLabel}. ${purgeLabel}`}
        testID="trash-action-dates"
        style={styles.dates}
      >
        <Text style={[styles.text, styles.deleted]}>{deletedLabel}</Text>
        <Text style={styles.text}>{purgeLabel}</Text>
      </View>
      <Text style={styles.text}>{trashCopy.sheetHint}</Text>
      {error !== null && (
        <View
          role="alert"
          testID="trash-restore-error"
          onLayout={onErrorShown}
          style={styles.error}
        >
          <Text style={[styles.text, styles.deleted]}>{error}</Text>
        </View>
      )}
    </View>
  )
}

const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    content: {gap: 14, paddingBottom: 8},
    identity: {flexDirection: 'row', alignItems: 'center', gap: 12},
    texts: {flex: 1, minWidth: 0},
    type: {
      fontSize: 11,
      lineHeight: 15,
      fontWeight: '600',
      letterSpacing: 0.6,
      color: colors.amber,
    },
    title: {fontSize: 17, lineHeight: 23, fontWeight: '600', color: colors.ink},
    text: {fontSize: 13, lineHeight: 19, color: colors.muted},
    dates: {gap: 2, padding: 12, borderRadius: radii.md, backgroundColor: colors.cream},
    deleted: {color: colors.rose},
    error: {padding: 12, borderRadius: radii.md, backgroundColor: colors.roseSoft},
  })
