import RefreshCw from 'lucide-react-native/icons/refresh-cw'
import {StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {IconButton} from '@/ui/kit/IconButton'
import {Text} from '@/ui/Text'
import {normalizeHexColor} from '@/ui/theme/hexColors'
import {useColors} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'

interface WorkspaceTitleChipProps {
  workspace: Pick<Workspace, 'name' | 'color' | 'bgColor' | 'borderColor'>
  /** When missing, the name is read-only. */
  onChangeName?: (name: string) => void
}

/** The name of a workspace in its own colours. */
export function WorkspaceTitleChip({workspace, onChangeName}: WorkspaceTitleChipProps) {
  const colors = useColors()
  const {name, color, bgColor, borderColor} = workspace
  const textStyle = [styles.name, {color: normalizeHexColor(color) ?? colors.ink}]
  const {projectName} = workspacesCopy.defaults
  return (
    <View
      style={[
        styles.chip,
        {
          backgroundColor: normalizeHexColor(bgColor) ?? colors.cream,
          borderColor: normalizeHexColor(borderColor) ?? colors.border,
        },
      ]}
    >
      {onChangeName ? (
        <BottomSheetTextInput
          accessibilityLabel={projectName}
          value={name}
          onChangeText={onChangeName}
          placeholder={projectName}
          placeholderTextColor={colors.faint}
          style={[textStyle, styles.field]}
        />
      ) : (
        <Text
          numberOfLines={1}
          accessibilityLabel={workspacesCopy.card.nameLabel(name || projectName)}
          style={textStyle}
        >
          {name || projectName}
        </Text>
      )}
    </View>
  )
}

export function WorkspaceColorRefreshButton({onPress}: {onPress: () => void}) {
  const {background, muted} = useColors()
  return (
    <IconButton
      round
      icon={RefreshCw}
      color={muted}
      accessibilityLabel={workspacesCopy.card.generateColor}
      accessibilityHint={workspacesCopy.card.generateColorHint}
      hitSlop={4}
      onPress={onPress}
      style={[styles.button, {backgroundColor: background}]}
    />
  )
}

const styles = StyleSheet.create({
  chip: {
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    paddingHorizontal: 16,
    borderRadius: 22,
    borderWidth: 1,
    justifyContent: 'center',
    overflow: 'hidden',
  },
  name: {fontSize: 18, fontWeight: '700'},
  field: {minHeight: 42, marginHorizontal: -16, paddingHorizontal: 16, borderRadius: 21},
  button: {width: 44, height: 44, borderRadius: 22, borderWidth: 1},
})
