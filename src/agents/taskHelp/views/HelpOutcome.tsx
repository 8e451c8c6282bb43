import Check from 'lucide-react-native/icons/check'
import TriangleAlert from 'lucide-react-native/icons/triangle-alert'
import {StyleSheet, View} from 'react-native'
import {miscCopy} from '@/i18n/miscCopy'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

/** How the help has ended. */

export function CompletedCard({count}: {count: number}) {
  const styles = useThemedStyles(outcomeStyles)
  const {green} = useColors()
  const {subtasksCreated, subtasksCreatedCount} = miscCopy.helpTask
  return (
    <View testID="task-help-completed" style={[styles.card, styles.completed]}>
      <Check size={26} color={green} strokeWidth={2.4} />
      <Text style={styles.title}>{subtasksCreated}</Text>
      <Text style={styles.text}>{subtasksCreatedCount(count)}</Text>
    </View>
  )
}

export function FailedCard({message}: {message: string | null}) {
  const styles = useThemedStyles(outcomeStyles)
  const {rose} = useColors()
  const {failedTitle, checkConnection} = miscCopy.helpTask
  return (
    <View role="alert" testID="task-help-failed" style={[styles.card, styles.failed]}>
      <TriangleAlert size={26} color={rose} />
      <Text style={styles.title}>{failedTitle}</Text>
      <Text style={styles.text}>{message ?? checkConnection}</Text>
    </View>
  )
}

export function CancelledCard() {
  const styles = useThemedStyles(outcomeStyles)
  const {cancelledTitle, cancelledText} = miscCopy.helpTask
  return (
    <View testID="task-help-cancelled" style={styles.card}>
      <Text style={styles.title}>{cancelledTitle}</Text>
      <Text style={styles.text}>{cancelledText}</Text>
    </View>
  )
}

const outcomeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      padding: 20,
      gap: 6,
      alignItems: 'center',
      borderRadius: radii.xl,
      backgroundColor: colors.cream,
    },
    completed: {backgroundColor: colors.greenSoft},
    failed: {backgroundColor: colors.roseSoft},
    title: {
      fontSize: 17,
      lineHeight: 23,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.ink,
    },
    text: {fontSize: 14, lineHeight: 20, textAlign: 'center', color: colors.text},
  })
