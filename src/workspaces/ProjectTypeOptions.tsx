import {Pressable, StyleSheet, View} from 'react-native'
import {WorkspaceType} from '@/data/types'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from './copy'

/** Returns a type's texts. All types except Work count as personal. */
export const getProjectTypeTexts = (type: WorkspaceType | undefined) =>
  workspacesCopy.types[type === WorkspaceType.Work ? 'work' : 'personal']

const TYPES = [WorkspaceType.Personal, WorkspaceType.Work]

interface ProjectTypeOptionsProps {
  label: string
  type: WorkspaceType | undefined
  onChoose: (type: WorkspaceType) => void
}

/** Radio buttons for the type of a workspace. */
export function ProjectTypeOptions({label: name, type, onChoose}: ProjectTypeOptionsProps) {
  const themed = useThemedStyles(optionStyles)
  const current = getProjectTypeTexts(type)
  return (
    <View role="radiogroup" aria-label={name} style={styles.options}>
      {TYPES.map(option => {
        const optionTexts = getProjectTypeTexts(option)
        const isCurrent = optionTexts === current
        return (
          <Pressable
            key={option}
            role="radio"
            aria-checked={isCurrent}
            onPress={() => onChoose(option)}
            style={({pressed}) => [
              themed.option,
              isCurrent && themed.current,
              pressed && styles.pressed,
            ]}
          >
            <View style={styles.texts}>
              <Text style={[themed.label, isCurrent && themed.currentText]}>
                {optionTexts.label}
              </Text>
              <Text style={[themed.description, isCurrent && themed.currentText]}>
                {optionTexts.description}
              </Text>
            </View>
            <View style={[themed.radio, isCurrent && themed.currentRadio]}>
              {isCurrent && <View style={themed.dot} />}
            </View>
          </Pressable>
        )
      })}
    </View>
  )
}

const styles = StyleSheet.create({
  options: {gap: 6},
  texts: {flex: 1, minWidth: 0, gap: 2},
  pressed: {opacity: 0.78},
})

const optionStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    option: {
      paddingHorizontal: 12,
      paddingVertical: 10,
      borderRadius: 14,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
    },
    current: {backgroundColor: colors.selectedFill},
    label: {fontSize: 15, lineHeight: 20, fontWeight: '500', color: colors.ink},
    description: {fontSize: 12, lineHeight: 16, color: colors.muted},
    currentText: {color: colors.selectedInk},
    radio: {
      width: 20,
      height: 20,
      borderRadius: 10,
      borderWidth: 1.5,
      borderColor: colors.faint,
      alignItems: 'center',
      justifyContent: 'center',
    },
    currentRadio: {borderColor: colors.selectedInk},
    dot: {width: 10, height: 10, borderRadius: 5, backgroundColor: colors.selectedInk},
  })
