import ArrowLeft from 'lucide-react-native/icons/arrow-left'
import {Pressable, StyleSheet} from 'react-native'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'

export function InlineBackButton({label, onPress}: {label: string; onPress: () => void}) {
  const colors = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      hitSlop={10}
      onPress={onPress}
      style={({pressed}) => [styles.button, pressed && styles.pressed]}
    >
      <ArrowLeft size={16} color={colors.muted} />
      <Text style={[styles.label, {color: colors.muted}]}>{label}</Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  button: {
    alignSelf: 'flex-start',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingVertical: 4,
    paddingHorizontal: 4,
  },
  pressed: {opacity: 0.76},
  label: {fontSize: 14, fontWeight: '500'},
})
