import {StyleSheet} from 'react-native'
import {Button} from '@/ui/kit/Button'
import {useColors} from '@/ui/theme/ThemeProvider'

export function SecondaryButton({label, onPress}: {label: string; onPress: () => void}) {
  const {surface} = useColors()
  return (
    <Button
      tone="outline"
      label={label}
      onPress={onPress}
      style={[styles.button, {backgroundColor: surface}]}
      labelStyle={styles.label}
    />
  )
}

const styles = StyleSheet.create({
  button: {minHeight: 42, borderRadius: 12},
  label: {fontSize: 12, fontWeight: '500'},
})
