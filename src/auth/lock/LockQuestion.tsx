import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {PillButton} from '../PillButton'
import {LockSheet} from './LockSheet'

interface LockQuestionProps {
  icon: ReactNode
  title: string
  text: string
  action: string
  /** Label of the second button. Null hides it. */
  dismissal: string | null
  busy: boolean
  onPress: () => void
  onDismiss: () => void
}

/** Content of the biometric setup sheet: icon, text and up to two buttons. */
export function LockQuestion({
  icon,
  title,
  text,
  action,
  dismissal,
  busy,
  onPress,
  onDismiss,
}: LockQuestionProps) {
  const colors = useColors()
  return (
    <LockSheet title={title} maxWidth={430} onClose={onDismiss}>
      <View style={styles.content}>
        {icon}
        <Text accessibilityRole="header" style={[styles.title, {color: colors.ink}]}>
          {title}
        </Text>
        <Text accessibilityLiveRegion="polite" style={[styles.text, {color: colors.muted}]}>
          {text}
        </Text>
        <PillButton
          label={action}
          colors={colors}
          disabled={busy}
          loading={busy}
          onPress={onPress}
        />
        {dismissal !== null && (
          <PillButton
            secondary
            label={dismissal}
            colors={colors}
            disabled={busy}
            onPress={onDismiss}
          />
        )}
      </View>
    </LockSheet>
  )
}

const styles = StyleSheet.create({
  content: {gap: 12, paddingTop: 28, paddingHorizontal: 24},
  title: {
    marginTop: 4,
    fontFamily: 'PlushTrialMedium',
    fontSize: 21,
    lineHeight: 28,
    textAlign: 'center',
  },
  text: {marginBottom: 8, fontSize: 15, lineHeight: 21, textAlign: 'center'},
})
