import TriangleAlert from 'lucide-react-native/icons/triangle-alert'
import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {TruncatedText} from '../TruncatedText'
import {radii, type ThemePalette} from '../theme/palettes'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'

interface ErrorBannerProps {
  text: string
  action?: ReactNode
  /** Places the action below the text. Set it for texts that don't fit in two lines beside the action. */
  isActionBelow?: boolean
}

/** Shown above a list that may be out of date. */
export function ErrorBanner({text, action, isActionBelow = false}: ErrorBannerProps) {
  const themed = useThemedStyles(bannerStyles)
  const colors = useColors()
  return (
    <View role="alert" style={themed.banner}>
      <TriangleAlert size={18} color={colors.amber} />
      <TruncatedText numberOfLines={2} style={themed.text}>
        {text}
      </TruncatedText>
      {action && <View style={isActionBelow && styles.below}>{action}</View>}
    </View>
  )
}

const styles = StyleSheet.create({below: {flexBasis: '100%', alignItems: 'flex-end'}})

const bannerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    banner: {
      paddingHorizontal: 14,
      paddingVertical: 10,
      borderRadius: radii.md,
      backgroundColor: colors.amberSoft,
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      gap: 10,
    },
    text: {flex: 1, fontSize: 13, lineHeight: 18, color: colors.text},
  })
