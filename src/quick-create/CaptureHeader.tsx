import Check from 'lucide-react-native/icons/check'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {AIIcon} from '@/ui/marks/AIIcon'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {quickCreateCopy} from './copy'

interface CaptureHeaderProps {
  draftCount: number
  isBusy: boolean
  canApprove: boolean
  onApprove: () => void
}

/** Title of quick create and the button that creates the selected drafts. */
export function CaptureHeader({draftCount, isBusy, canApprove, onApprove}: CaptureHeaderProps) {
  const styles = useThemedStyles(headerStyles)
  const {selectedInk} = useColors()
  const {title, foundItems, fromVoiceOrText, createDetected} = quickCreateCopy
  return (
    <View style={styles.header}>
      <AIIcon size={40} />
      <View style={styles.words}>
        <Text accessibilityRole="header" style={styles.title}>
          {title}
        </Text>
        <Text style={styles.subtitle}>
          {draftCount > 1 ? foundItems(draftCount) : fromVoiceOrText}
        </Text>
      </View>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={createDetected}
        aria-busy={isBusy}
        disabled={!canApprove}
        onPress={onApprove}
        style={({pressed}) => [
          styles.approve,
          !canApprove && !isBusy && styles.disabled,
          pressed && styles.pressed,
        ]}
      >
        {isBusy ? (
          <ActivityIndicator size="small" color={selectedInk} />
        ) : (
          <Check size={22} color={selectedInk} />
        )}
      </Pressable>
    </View>
  )
}

const headerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    header: {
      paddingHorizontal: 16,
      paddingTop: 18,
      paddingBottom: 12,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
    },
    words: {flex: 1, minWidth: 0},
    title: {fontSize: 18, fontWeight: '600', color: colors.ink},
    subtitle: {marginTop: 2, fontSize: 13, color: colors.muted},
    approve: {
      width: 46,
      height: 46,
      borderRadius: 23,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.selectedFill,
    },
    disabled: {opacity: 0.35},
    pressed: {opacity: 0.78},
  })
