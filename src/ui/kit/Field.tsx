/*
 * Draws a label above a text input. The input is controlled by the caller through value and
 * onChangeText, and no text is kept here.
 */
import {
  type StyleProp,
  type TextInputProps,
  type TextStyle,
  View,
  type ViewStyle,
} from 'react-native'
import {Text, TextInput} from '../Text'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'
import {kitStyles} from './kitStyles'

interface FieldProps extends Pick<
  TextInputProps,
  | 'value'
  | 'onChangeText'
  | 'placeholder'
  | 'multiline'
  | 'keyboardType'
  | 'secureTextEntry'
  | 'testID'
> {
  label: string
  style?: StyleProp<ViewStyle>
  inputStyle?: StyleProp<TextStyle>
}

/**
 * The multiline flag is taken out of the rest because it also selects the taller input style. The
 * label doubles as the input's accessible name, and the caller's inputStyle comes last, so it
 * wins.
 */
export function Field({label, style, inputStyle, multiline, ...input}: FieldProps) {
  const styles = useThemedStyles(kitStyles)
  const colors = useColors()
  return (
    <View style={[styles.field, style]}>
      <Text style={styles.fieldLabel}>{label}</Text>
      <TextInput
        {...input}
        accessibilityLabel={label}
        multiline={multiline}
        autoCapitalize="none"
        placeholderTextColor={colors.faint}
        style={[styles.fieldInput, multiline && styles.fieldInputMultiline, inputStyle]}
      />
    </View>
  )
}
