import {Pressable, type StyleProp, StyleSheet, View, type ViewStyle} from 'react-native'
import type {SyncState, SyncStatus} from '@/data/types'
import {i18n, type TranslationKey} from '@/i18n/i18n'
import {Text} from '@/ui/Text'
import {colors} from '@/ui/theme/palettes'

export interface SyncStatusBadgeProps {
  sync?: SyncState | null
  /** Shows only the coloured dot, without the label. */
  compact?: boolean
  /** Also shows the transient states “local” and “syncing”. */
  showTransient?: boolean
  /** Opens the sheet that resolves a conflict. Used only for the status “conflict”. */
  onPress?: () => void
  style?: StyleProp<ViewStyle>
}

interface StatusLook {
  labelKey: TranslationKey
  pill: string
  dot: string
  text: string
}

/** Status colours are the same in light and dark mode. */
const LOOKS: Readonly<Record<SyncStatus, StatusLook>> = {
  local: {
    labelKey: 'sync.statusLocal',
    pill: colors.amberSoft,
    dot: colors.amber,
    text: '#8A560C',
  },
  syncing: {
    labelKey: 'sync.statusSyncing',
    pill: colors.blueSoft,
    dot: colors.blue,
    text: '#244C9C',
  },
  synced: {
    labelKey: 'sync.statusSynced',
    pill: colors.greenSoft,
    dot: colors.green,
    text: '#0B684F',
  },
  failed: {
    labelKey: 'sync.statusFailed',
    pill: colors.roseSoft,
    dot: colors.rose,
    text: '#953644',
  },
  conflict: {
    labelKey: 'sync.statusConflict',
    pill: colors.amberSoft,
    dot: '#D05A16',
    text: '#963D0D',
  },
}

export const getSyncStatusLabel = (sync: SyncState | null | undefined): string | undefined =>
  sync ? sync.message || i18n.t(LOOKS[sync.status].labelKey) : undefined

/** Shows a record's sync status; by default only failures and conflicts. */
export function SyncStatusBadge({
  sync,
  compact = false,
  showTransient = false,
  onPress,
  style,
}: SyncStatusBadgeProps) {
  if (!sync || sync.status === 'synced') return null
  if (!showTransient && sync.status !== 'failed' && sync.status !== 'conflict') return null

  const look = LOOKS[sync.status]
  const label = getSyncStatusLabel(sync)
  const pill = [styles.pill, compact && styles.compact, {backgroundColor: look.pill}, style]
  const content = (
    <>
      <View style={[styles.dot, {backgroundColor: look.dot}]} />
      {!compact && (
        <Text numberOfLines={1} style={[styles.label, {color: look.text}]}>
          {label}
        </Text>
      )}
    </>
  )
  if (sync.status !== 'conflict' || !onPress) {
    return (
      <View {...(compact && {accessible: true, role: 'img', 'aria-label': label})} style={pill}>
        {content}
      </View>
    )
  }
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={8}
      onPress={onPress}
      style={({pressed}) => [pill, pressed && styles.pressed]}
    >
      {content}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  pill: {
    alignSelf: 'flex-start',
    flexShrink: 1,
    minHeight: 22,
    maxWidth: 190,
    paddingHorizontal: 8,
    borderRadius: 999,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
  },
  compact: {
    flexShrink: 0,
    width: 18,
    height: 18,
    minHeight: 18,
    paddingHorizontal: 0,
    justifyContent: 'center',
  },
  pressed: {opacity: 0.72},
  dot: {width: 6, height: 6, borderRadius: 3},
  label: {flexShrink: 1, fontSize: 11, fontWeight: '600'},
})
