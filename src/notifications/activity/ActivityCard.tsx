import {StyleSheet, View} from 'react-native'
import {formatTime} from '@/i18n/dates'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useProjectColors} from '@/ui/theme/projectColors'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {RecordKindIcon} from '../hub/RecordKindIcon'
import type {ActivityEntry} from './entries'

/** An entry of the activity feed: who did what, where and when. */
export function ActivityCard({entry}: {entry: ActivityEntry}) {
  const styles = useThemedStyles(cardStyles)
  const isLarge = useLargeText()
  const {kind, title, subtitle, context, contextChip, occurredAt} = entry
  const {color, bgColor} = useProjectColors(
    contextChip && {color: contextChip.color, bgColor: contextChip.background},
  )
  return (
    <View accessible style={styles.card}>
      <RecordKindIcon kind={kind} />
      <View style={styles.texts}>
        {/* On a phone, a name and an action rarely fit on one line. */}
        <TruncatedText numberOfLines={2} style={styles.title}>
          {title}
        </TruncatedText>
        <TruncatedText numberOfLines={1} style={styles.subtitle}>
          {subtitle}
        </TruncatedText>
        {contextChip ? (
          <View style={[styles.chip, isLarge && styles.largeChip, {backgroundColor: bgColor}]}>
            <View style={[styles.dot, {backgroundColor: color}]} />
            <TruncatedText numberOfLines={1} style={[styles.chipText, {color}]}>
              {contextChip.label}
            </TruncatedText>
          </View>
        ) : (
          <TruncatedText numberOfLines={1} style={styles.context}>
            {context}
          </TruncatedText>
        )}
      </View>
      <Text style={styles.time}>{formatTime(occurredAt)}</Text>
    </View>
  )
}

const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      flexDirection: 'row',
      alignItems: 'flex-start',
      gap: 12,
      marginBottom: 8,
      padding: 12,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    texts: {flex: 1, minWidth: 0, alignItems: 'flex-start'},
    title: {fontSize: 14, lineHeight: 19, fontWeight: '600', color: colors.ink},
    subtitle: {marginTop: 1, fontSize: 13, lineHeight: 18, color: colors.muted},
    context: {marginTop: 4, fontSize: 12, lineHeight: 16, color: colors.faint},
    chip: {
      maxWidth: 150,
      marginTop: 6,
      paddingHorizontal: 8,
      paddingVertical: 3,
      borderRadius: radii.round,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 5,
    },
    largeChip: {maxWidth: '100%'},
    dot: {width: 6, height: 6, borderRadius: 3},
    chipText: {flexShrink: 1, fontSize: 11, lineHeight: 15, fontWeight: '500'},
    time: {flexShrink: 0, fontSize: 12, lineHeight: 19, color: colors.muted},
  })
