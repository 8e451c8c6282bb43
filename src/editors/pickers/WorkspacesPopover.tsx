/*
 * Shows the workspaces as a wrapping row of coloured pills, followed by a dashed pill for "no
 * workspace". It keeps no selection of its own: the parent passes the selected id, and a press
 * hands the whole workspace, or null, back to the parent. Closing the popover is also left to the
 * parent, as a press does nothing else.
 */
import {Pressable, StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {useTranslation} from '@/i18n/i18n'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {pickerCard} from '@/ui/pickerCard'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useProjectColors} from '@/ui/theme/projectColors'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'

interface WorkspacesPopoverProps {
  workspaces: readonly Workspace[]
  /**
   * Null marks the "no workspace" pill. An id that isn't in `workspaces` marks no pill at all.
   */
  selectedWorkspaceId: string | null
  /** Null for "no workspace". */
  onChooseWorkspace: (workspace: Workspace | null) => void
}

export function WorkspacesPopover({
  workspaces,
  selectedWorkspaceId,
  onChooseWorkspace,
}: WorkspacesPopoverProps) {
  const themed = useThemedStyles(popoverStyles)
  const colors = useColors()
  const {t} = useTranslation()
  // The pills are 6 apart and each `hitSlop` adds 3 on every side, so neighbouring touch areas
  // meet without overlapping.
  return (
    <View style={themed.card}>
      <Text accessibilityRole="header" style={themed.title}>
        {t('common.workspace')}
      </Text>
      <View style={styles.pills}>
        {workspaces.map(workspace => (
          <Pill
            key={workspace.id}
            workspace={workspace}
            isSelected={workspace.id === selectedWorkspaceId}
            onPress={() => onChooseWorkspace(workspace)}
          />
        ))}
        <Pressable
          accessibilityRole="button"
          {...selectedButtonProps(selectedWorkspaceId === null)}
          hitSlop={3}
          onPress={() => onChooseWorkspace(null)}
          style={({pressed}) => [themed.pill, styles.none, pressed && styles.pressed]}
        >
          <TruncatedText numberOfLines={1} style={[styles.name, {color: colors.muted}]}>
            {t('common.noWorkspace')}
          </TruncatedText>
        </Pressable>
      </View>
    </View>
  )
}

interface PillProps {
  workspace: Workspace
  isSelected: boolean
  onPress: () => void
}

/**
 * Draws one workspace. Later entries in the style list win, so the workspace's background replaces
 * the default one, and the border takes the workspace's colour only while it is selected.
 */
function Pill({workspace, isSelected, onPress}: PillProps) {
  const themed = useThemedStyles(popoverStyles)
  const {muted, cream} = useColors()
  const isLarge = useLargeText()
  // The defaults apply where the hook leaves a colour undefined; they wouldn't replace null.
  // `color` is used for the dot, the name and the selected border alike.
  const {color = muted, bgColor = cream} = useProjectColors(workspace)
  return (
    <Pressable
      accessibilityRole="button"
      {...selectedButtonProps(isSelected)}
      hitSlop={3}
      onPress={onPress}
      style={({pressed}) => [
        themed.pill,
        isLarge && styles.largePill,
        {backgroundColor: bgColor},
        isSelected && {borderColor: color},
        pressed && styles.pressed,
      ]}
    >
      <View style={[styles.dot, {backgroundColor: color}]} />
      <TruncatedText numberOfLines={1} style={[styles.name, {color}]}>
        {workspace.name}
      </TruncatedText>
    </Pressable>
  )
}

/**
 * The name can shrink, so a long one is cut off inside its pill. `largePill` replaces the limit of
 * 180 with the full row width, which leaves more room for large text.
 */
const styles = StyleSheet.create({
  pills: {flexDirection: 'row', flexWrap: 'wrap', gap: 6},
  dot: {width: 6, height: 6, borderRadius: 3},
  name: {flexShrink: 1, fontSize: 12, fontWeight: '500'},
  largePill: {maxWidth: '100%'},
  none: {borderStyle: 'dashed'},
  pressed: {opacity: 0.7},
})

/**
 * Each pill has a border of width 1 even when it isn't selected, so selecting it changes only the
 * colour and doesn't move the pills around it.
 */
const popoverStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {...pickerCard(colors), maxWidth: '100%', gap: 10},
    title: {
      paddingHorizontal: 4,
      fontSize: 11,
      fontWeight: '600',
      textTransform: 'uppercase',
      color: colors.muted,
    },
    pill: {
      minHeight: 32,
      maxWidth: 180,
      paddingHorizontal: 11,
      paddingVertical: 4,
      borderRadius: 16,
      borderWidth: 1,
      borderColor: colors.border,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 6,
      backgroundColor: colors.cream,
    },
  })
