/*
 * Renders a pressable field with the current workspace type, together with a drop-down of the
 * types to choose from. Pressing the field opens the menu through useDropDown; picking an option
 * hands the type to the parent and waits for its answer. The field shows the type prop and keeps
 * no copy, so the new label appears once the parent passes the changed type.
 */
import ChevronDown from 'lucide-react-native/icons/chevron-down'
import ChevronUp from 'lucide-react-native/icons/chevron-up'
import {Pressable, StyleSheet, View} from 'react-native'
import type {WorkspaceType} from '@/data/types'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'
import {getProjectTypeTexts, ProjectTypeOptions} from '../ProjectTypeOptions'
import {useDropDown} from './DropDown'

interface ProjectTypeMenuProps {
  /**
   * May be undefined. It goes to getProjectTypeTexts unchecked, so that function has to supply a
   * label for this case too.
   */
  type: WorkspaceType | undefined
  /** Resolves with whether the change was saved. */
  onChoose: (type: WorkspaceType) => Promise<boolean>
}

/** Shows the type of a workspace and lets the user change it. */
export function ProjectTypeMenu({type, onChoose}: ProjectTypeMenuProps) {
  const themed = useThemedStyles(menuStyles)
  const {muted} = useColors()
  const {projectType} = workspacesCopy.detail
  const menu = useDropDown(projectType)
  const Chevron = menu.isOpen ? ChevronUp : ChevronDown
  // Closes only when onChoose resolves with true. After a failed save it resolves with false, and
  // the menu stays open so that the user can pick again.
  const choose = async (next: WorkspaceType) => {
    if (await onChoose(next)) menu.close()
  }
  return (
    <>
      <Pressable
        ref={menu.trigger}
        accessibilityRole="button"
        accessibilityLabel={`${projectType}: ${getProjectTypeTexts(type).label}`}
        aria-expanded={menu.isOpen}
        onPress={menu.open}
        style={({pressed}) => [themed.trigger, pressed && styles.pressed]}
      >
        <View style={styles.texts}>
          <Text style={themed.caption}>{projectType}</Text>
          <Text numberOfLines={1} style={themed.label}>
            {getProjectTypeTexts(type).label}
          </Text>
        </View>
        <Chevron size={18} color={muted} />
      </Pressable>
      {menu.render(
        <ProjectTypeOptions label={projectType} type={type} onChoose={next => void choose(next)} />,
      )}
    </>
  )
}

const styles = StyleSheet.create({
  texts: {flex: 1, minWidth: 0, gap: 2},
  pressed: {opacity: 0.72},
})

const menuStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    trigger: {
      minHeight: 54,
      paddingHorizontal: 14,
      paddingVertical: 8,
      borderRadius: 16,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
    },
    caption: {
      fontSize: 11,
      lineHeight: 16,
      letterSpacing: 0.3,
      textTransform: 'uppercase',
      color: colors.muted,
    },
    label: {fontSize: 15, lineHeight: 20, fontWeight: '500', color: colors.ink},
  })
