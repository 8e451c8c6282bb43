import {StyleSheet, View} from 'react-native'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {noteEditorCopy} from '../copy'
import type {CollaborationJoin} from './useCollaborationJoin'

interface CollaborationJoinPanelProps {
  isPending: boolean
  collaborationJoin: CollaborationJoin
}

function panelText(isPending: boolean, joinState: CollaborationJoin['joinState']) {
  if (!isPending) return noteEditorCopy.localCopy
  if (joinState === 'ready') return noteEditorCopy.joinPending
  return joinState === 'error' ? noteEditorCopy.joinFailed : noteEditorCopy.joinPreparing
}

/** Shown above the text while the note is switching to live collaboration, and while there is a copy of local edits. */
export function CollaborationJoinPanel({
  isPending,
  collaborationJoin,
}: CollaborationJoinPanelProps) {
  const themed = useThemedStyles(panelStyles)
  const {joinState, copy, join, retry, copyToClipboard} = collaborationJoin
  if (!isPending && !copy) return null
  return (
    <View style={themed.panel} aria-live="polite">
      <Text style={themed.text}>{panelText(isPending, joinState)}</Text>
      <View style={styles.buttons}>
        {copy && (
          <PrimaryButton
            small
            variant="soft"
            label={noteEditorCopy.copyLocalChanges}
            onPress={copyToClipboard}
          />
        )}
        {isPending && joinState === 'ready' && (
          <PrimaryButton small label={noteEditorCopy.joinAction} onPress={join} />
        )}
        {isPending && joinState === 'error' && (
          <PrimaryButton small label={noteEditorCopy.accessRetry} onPress={retry} />
        )}
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  buttons: {flexDirection: 'row', flexWrap: 'wrap', gap: 8},
})

const panelStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      marginHorizontal: 16,
      marginTop: 8,
      padding: 12,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      gap: 10,
    },
    text: {fontSize: 13, lineHeight: 18, color: colors.text},
  })
