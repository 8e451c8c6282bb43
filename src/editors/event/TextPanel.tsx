import Link from 'lucide-react-native/icons/link'
import MapPin from 'lucide-react-native/icons/map-pin'
import type {ReactNode} from 'react'
import {Pressable, StyleSheet, type TextInputProps, View} from 'react-native'
import {AUTO_GROW_INPUT_STYLE, Text, TextInput} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {eventEditorCopy} from '../copy'
import type {EventEditor} from './useEventEditor'

export type TextPanelName = 'location' | 'url' | 'description'

interface TextPanelProps {
  editor: EventEditor
  name: TextPanelName
  onDone: () => void
}

const ICON = 16

/** Edits one of the event's texts, such as the description. */
export function TextPanel({editor, name, onDone}: TextPanelProps) {
  const {form, change} = editor
  const {faint} = useColors()
  const copy = eventEditorCopy
  const fields = {
    location: {
      icon: <MapPin size={ICON} color={faint} />,
      label: copy.place,
      placeholder: copy.placePlaceholder,
    },
    url: {
      icon: <Link size={ICON} color={faint} />,
      label: form.type === 'call' ? copy.callLink : copy.link,
      placeholder: 'https://...',
      keyboardType: 'url',
    },
    description: {
      label: copy.description,
      placeholder: copy.descriptionPlaceholder,
      multiline: true,
    },
  } as const
  return (
    <ExpandedTextField
      // The key remounts the text field when the user opens another one of the event's texts.
      key={name}
      {...fields[name]}
      value={form[name]}
      onChangeText={text => change({type: 'change', fields: {[name]: text}})}
      onDone={onDone}
    />
  )
}

interface ExpandedTextFieldProps extends Pick<TextInputProps, 'keyboardType' | 'multiline'> {
  icon?: ReactNode
  label: string
  value: string
  placeholder: string
  onChangeText: (text: string) => void
  onDone: () => void
}

function ExpandedTextField({
  icon,
  label,
  value,
  placeholder,
  keyboardType,
  multiline = false,
  onChangeText,
  onDone,
}: ExpandedTextFieldProps) {
  const themed = useThemedStyles(panelStyles)
  const {faint} = useColors()
  return (
    <View style={themed.panel}>
      <Text style={themed.label}>{label}</Text>
      <View style={styles.row}>
        <View style={styles.field}>
          <TextInput
            autoFocus
            accessibilityLabel={label}
            placeholder={placeholder}
            placeholderTextColor={faint}
            value={value}
            keyboardType={keyboardType}
            autoCapitalize={keyboardType === 'url' ? 'none' : 'sentences'}
            autoCorrect={keyboardType !== 'url'}
            multiline={multiline}
            onChangeText={onChangeText}
            onSubmitEditing={multiline ? undefined : onDone}
            style={[
              themed.input,
              Boolean(icon) && styles.besideIcon,
              multiline && [styles.lines, AUTO_GROW_INPUT_STYLE],
            ]}
          />
          <View style={styles.icon}>{icon}</View>
        </View>
        <Pressable
          accessibilityRole="button"
          hitSlop={8}
          onPress={onDone}
          style={({pressed}) => [styles.done, pressed && styles.pressed]}
        >
          <Text style={themed.doneLabel}>{eventEditorCopy.done}</Text>
        </Pressable>
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  row: {flexDirection: 'row', alignItems: 'center', gap: 12},
  field: {flex: 1, minWidth: 0, justifyContent: 'center'},
  icon: {position: 'absolute', left: 12, pointerEvents: 'none'},
  besideIcon: {paddingLeft: 36},
  lines: {height: 'auto', minHeight: 80, paddingVertical: 10, textAlignVertical: 'top'},
  done: {minHeight: 40, justifyContent: 'center'},
  pressed: {opacity: 0.7},
})

const panelStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      paddingBottom: 12,
      gap: 6,
      borderBottomWidth: StyleSheet.hairlineWidth,
      borderColor: colors.border,
    },
    label: {fontSize: 11, fontWeight: '600', textTransform: 'uppercase', color: colors.muted},
    input: {
      height: 40,
      paddingHorizontal: 12,
      paddingVertical: 0,
      borderRadius: 12,
      borderWidth: 1,
      borderColor: colors.border,
      fontSize: 14,
      color: colors.ink,
      backgroundColor: colors.surface,
    },
    doneLabel: {fontSize: 14, fontWeight: '600', color: colors.ink},
  })
