import {useState} from 'react'
import {StyleSheet} from 'react-native'
import {getUserFacingMessage, isRecord, UserFacingError} from '@/auth/api/errors'
import {sendOnce, type UnansweredWrites} from '@/auth/api/sendOnce'
import type {ApiFetch} from '@/auth/types'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {AUTO_GROW_INPUT_STYLE, Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {SectionCard} from '../controls/SectionCard'
import {SettingsActionButton} from '../controls/SettingsActionButton'
import {settingsCopy} from '../copy'

/** Feedback form. */
export function SupportPanel({apiFetch}: {apiFetch: ApiFetch}) {
  const styles = useThemedStyles(supportStyles)
  const {faint} = useColors()
  const [draft, setDraft] = useState('')
  const [unansweredWrites] = useState<UnansweredWrites>(() => new Map())
  const [state, setState] = useState<'idle' | 'sending' | 'sent'>('idle')
  const [error, setError] = useState<string | null>(null)
  const {feedback, misc} = settingsCopy
  const isSending = state === 'sending'

  async function submitFeedback() {
    const message = draft.trim()
    if (!message || isSending) return
    setState('sending')
    setError(null)
    try {
      const body = JSON.stringify({message})
      const send = sendOnce(apiFetch, {unansweredWrites})
      const reply = await send('/feedback', {method: 'POST', body})
      if (!isRecord(reply) || reply.success !== true) throw new UserFacingError(feedback.error)
      setDraft('')
      setState('sent')
    } catch (failure) {
      setError(getUserFacingMessage(failure, feedback.error))
      setState('idle')
    }
  }

  function type(message: string) {
    setDraft(message)
    setError(null)
    setState('idle')
  }

  return (
    <SectionCard title={feedback.title}>
      <Text style={styles.description}>{feedback.description}</Text>
      <BottomSheetTextInput
        accessibilityLabel={misc.feedbackMessageLabel}
        multiline
        value={draft}
        onChangeText={type}
        readOnly={isSending}
        placeholder={feedback.placeholder}
        placeholderTextColor={faint}
        style={[styles.field, AUTO_GROW_INPUT_STYLE]}
      />
      {error !== null && (
        <Text role="alert" style={styles.error}>
          {error}
        </Text>
      )}
      {state === 'sent' && (
        <Text role="status" style={styles.success}>
          {feedback.success}
        </Text>
      )}
      <SettingsActionButton
        label={isSending ? feedback.sending : feedback.send}
        loading={isSending}
        disabled={!draft.trim()}
        onPress={() => void submitFeedback()}
      />
    </SectionCard>
  )
}

const supportStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    description: {fontSize: 14, lineHeight: 20, color: colors.muted},
    field: {
      minHeight: 132,
      paddingHorizontal: 13,
      paddingTop: 12,
      paddingBottom: 12,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: radii.md,
      backgroundColor: colors.background,
      fontSize: 15,
      lineHeight: 21,
      textAlignVertical: 'top',
      color: colors.ink,
    },
    error: {fontSize: 14, lineHeight: 20, color: colors.rose},
    success: {fontSize: 14, lineHeight: 20, color: colors.green},
  })
