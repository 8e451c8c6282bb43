import {useRouter} from 'expo-router'
import ArrowLeft from 'lucide-react-native/icons/arrow-left'
import {Pressable, StyleSheet, View} from 'react-native'
import {UnderlinedTitle} from '@/ui/kit/UnderlinedTitle'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface HubHeadingProps {
  title: string
  description: string
  backLabel: string
  backTestID: string
}

/** What the panel is about, and the way out of the screen. */
export function HubHeading({title, description, backLabel, backTestID}: HubHeadingProps) {
  const router = useRouter()
  const {ink} = useColors()
  const styles = useThemedStyles(headingStyles)
  return (
    <View style={styles.heading}>
      <View style={styles.row}>
        <UnderlinedTitle>{title}</UnderlinedTitle>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={backLabel}
          testID={backTestID}
          hitSlop={6}
          onPress={() => (router.canGoBack() ? router.back() : router.replace('/'))}
          style={({pressed}) => [styles.back, pressed && {opacity: 0.7}]}
        >
          <ArrowLeft size={20} strokeWidth={2} color={ink} />
        </Pressable>
      </View>
      <Text style={styles.description}>{description}</Text>
    </View>
  )
}

const headingStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: {paddingTop: 10, paddingBottom: 14},
    row: {
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
      gap: 12,
      paddingLeft: 4,
    },
    back: {
      width: 40,
      height: 40,
      borderRadius: 20,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    description: {
      marginTop: 8,
      paddingHorizontal: 4,
      fontSize: 13,
      lineHeight: 18,
      color: colors.muted,
    },
  })
