import {StyleSheet} from 'react-native'
import {Button} from '@/ui/kit/Button'
import {radii} from '@/ui/theme/palettes'
import {useColors} from '@/ui/theme/ThemeProvider'

export function ConsentButton({
  loading,
  secondary = false,
  compact = false,
  ...rest
}: {
  label: string
  loading: boolean
  onPress: () => void
  secondary?: boolean
  /** For windows with little height. */
  compact?: boolean
  testID?: string
}) {
  const {amber, background, ink, surface} = useColors()
  return (
    <Button
      {...rest}
      tone={secondary ? 'outline' : 'filled'}
      ink={secondary ? ink : background}
      loading={loading}
      spinner="label"
      pressedOpacity={0.86}
      labelStyle={styles.label}
      style={[
        styles.button,
        {backgroundColor: secondary ? surface : amber},
        compact && styles.compact,
        loading && styles.loading,
      ]}
    />
  )
}

const styles = StyleSheet.create({
  button: {
    width: '100%',
    minHeight: 52,
    paddingHorizontal: 20,
    paddingVertical: 12,
    borderRadius: radii.round,
  },
  compact: {minHeight: 44, paddingVertical: 8},
  loading: {opacity: 0.7},
  label: {fontSize: 16, fontWeight: '700'},
})
