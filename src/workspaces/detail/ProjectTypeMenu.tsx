import ChevronDown from 'lucide-react-native/icons/chevron-down'
import ChevronUp from 'lucide-react-native/icons/chevron-up'
import {Pressable, StyleSheet, View} from 'react-native'
import {WorkspaceType} from '@/data/types'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../workspacesCopy'
import {useDropDown} from './DropDown'

const OPTIONS = [
  {type: WorkspaceType.Personal, text: 'personal'},
  {type: WorkspaceType.Work, text: 'work'},
] as const

interface ProjectTypeMenuProps {
  /** Any other than work counts as personal. */
  type: WorkspaceType | undefined
  /** True once it has been changed. */
  onChoose: (type: WorkspaceType) => Promise<boolean>
}

/** What a project is for, and the way to change that. */
export function ProjectTypeMenu({type, onChoose}: ProjectTypeMenuProps) {
  const themed = useThemedStyles(menuStyles)
  const {muted} = useColors()
  const {projectType} = workspacesCopy.detail
  const menu = useDropDown(projectType)
  const Chevron = menu.isOpen ? ChevronUp : ChevronDown
  const current = type === WorkspaceType.Work ? OPTIONS[1] : OPTIONS[0]
  return (
    <>
      <Pressable
        ref={menu.trigger}
        accessibilityRole="button"
        accessibilityLabel={projectType}
        aria-expanded={menu.isOpen}
        onPress={menu.open}
        style={({pressed}) => [themed.trigger, pressed && styles.pressed]}
      >
        <View style={styles.words}>
          <Text style={themed.caption}>{projectType}</Text>
          <Text numberOfLines={1} style={themed.label}>
            {workspacesCopy.types[current.text].label}
          </Text>
        </View>
        <Chevron size={18} color={muted} />
      </Pressable>
      {menu.show(
        <View role="radiogroup" aria-label={projectType}>
          {OPTIONS.map(option => {
            const isCurrent = option === current
            const {label, description} = workspacesCopy.types[option.text]
            return (
              <Pressable
                key={option.type}
                role="radio"
                aria-checked={isCurrent}
                onPress={() =>
                  void onChoose(option.type).then(isChanged => isChanged && menu.close())
                }
                style={({pressed}) => [
                  themed.option,
                  isCurrent && themed.current,
                  pressed && styles.pressed,
                ]}
              >
                <View style={styles.words}>
                  <Text style={themed.label}>{label}</Text>
                  <Text style={themed.caption}>{description}</Text>
                </View>
                <View style={themed.radio}>{isCurrent && <View style={themed.dot} />}</View>
              </Pressable>
            )
          })}
        </View>,
      )}
    </>
  )
}

const styles = StyleSheet.create({
  words: {flex: 1, minWidth: 0, gap: 2},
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
    caption: {fontSize: 12, lineHeight: 16, color: colors.muted},
    label: {fontSize: 15, lineHeight: 20, fontWeight: '500', color: colors.ink},
    option: {
      paddingHorizontal: 10,
      paddingVertical: 10,
      borderRadius: 14,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
    },
    current: {backgroundColor: colors.cream},
    radio: {
      width: 20,
      height: 20,
      borderRadius: 10,
      borderWidth: 1.5,
      borderColor: colors.ink,
      alignItems: 'center',
      justifyContent: 'center',
    },
    dot: {width: 10, height: 10, borderRadius: 5, backgroundColor: colors.ink},
  })
