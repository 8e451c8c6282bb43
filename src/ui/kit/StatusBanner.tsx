/*
 * Draws a colored message with an icon, in one of two tones. The tone decides icon, colors and
 * role together, so that the meaning doesn't depend on color alone.
 */
import CircleAlert from 'lucide-react-native/icons/circle-alert'
import CircleCheck from 'lucide-react-native/icons/circle-check'
import {StyleSheet, View} from 'react-native'
import {Text} from '../Text'
import {radii} from '../theme/palettes'
import {useColors} from '../theme/ThemeProvider'

interface StatusBannerProps {
  tone: 'error' | 'notice'
  text: string
}

/** Shows the result of the last action in a form or sheet. */
export function StatusBanner({tone, text}: StatusBannerProps) {
  const colors = useColors()
  // An error gets the role "alert", which screen readers announce at once; a notice gets "status",
  // which waits for a pause in speech.
  const isError = tone === 'error'
  const Icon = isError ? CircleAlert : CircleCheck
  return (
    <View
      role={isError ? 'alert' : 'status'}
      style={[styles.banner, {backgroundColor: isError ? colors.roseSoft : colors.greenSoft}]}
    >
      <Icon size={18} color={isError ? colors.rose : colors.green} />
      <Text style={[styles.text, {color: colors.text}]}>{text}</Text>
    </View>
  )
}

/**
 * Holds only what is the same in every theme; the colors are added during rendering.
 */
const styles = StyleSheet.create({
  banner: {
    paddingHorizontal: 14,
    paddingVertical: 11,
    borderRadius: radii.md,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  text: {flex: 1, fontSize: 14, lineHeight: 19},
})
