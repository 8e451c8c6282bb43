import {type ComponentRef, useRef, useState} from 'react'
import {ScrollView, StyleSheet, type TextInputSelectionChangeEvent, View} from 'react-native'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {noteEditorCopy} from '../copy'

interface TitleFieldProps {
  title: string
  canEdit: boolean
  onChange: (title: string) => void
  onFocusChange: (isFocused: boolean) => void
  /** Called when the user presses the "next" key to continue in the text. */
  onSubmit: () => void
}

/** Space for the cursor after the last letter. */
const CURSOR_SPACE = 6

/** A single-line field as wide as the title, in a horizontal scroll view. */
export function TitleField({title, canEdit, onChange, onFocusChange, onSubmit}: TitleFieldProps) {
  const colors = useColors()
  const frame = useRef<ComponentRef<typeof ScrollView>>(null)
  const [frameWidth, setFrameWidth] = useState(0)
  const [textWidth, setTextWidth] = useState(0)
  const width = Math.max(frameWidth, textWidth + CURSOR_SPACE)

  const onSelectionChange = ({nativeEvent}: TextInputSelectionChangeEvent) => {
    if (nativeEvent.selection.end < title.length) return
    requestAnimationFrame(() => frame.current?.scrollToEnd({animated: false}))
  }
  return (
    <View style={styles.place}>
      {/* Measures the title, because text inputs don't report the width of their text. */}
      <ScrollView horizontal aria-hidden style={styles.ruler}>
        <Text
          onLayout={({nativeEvent}) => setTextWidth(Math.ceil(nativeEvent.layout.width))}
          numberOfLines={1}
          style={styles.text}
        >
          {title || noteEditorCopy.untitled}
        </Text>
      </ScrollView>
      <ScrollView
        ref={frame}
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        onLayout={({nativeEvent}) => setFrameWidth(nativeEvent.layout.width)}
      >
        <BottomSheetTextInput
          accessibilityLabel={noteEditorCopy.untitled}
          value={title}
          onChangeText={onChange}
          onFocus={() => onFocusChange(true)}
          onBlur={() => onFocusChange(false)}
          editable={canEdit}
          placeholder={noteEditorCopy.untitled}
          placeholderTextColor={colors.faint}
          returnKeyType="next"
          enterKeyHint="next"
          submitBehavior="submit"
          onSubmitEditing={onSubmit}
          onSelectionChange={onSelectionChange}
          style={[styles.text, styles.field, {width, color: colors.ink}]}
        />
      </ScrollView>
    </View>
  )
}

const styles = StyleSheet.create({
  place: {marginHorizontal: 20, height: 42},
  ruler: {position: 'absolute', opacity: 0, pointerEvents: 'none'},
  text: {fontSize: 26, fontWeight: '600'},
  field: {height: 42, padding: 0, outlineStyle: 'solid', outlineWidth: 0},
})
