import {useRouter} from 'expo-router'
import ArrowLeft from 'lucide-react-native/icons/arrow-left'
import {StyleSheet, View} from 'react-native'
import {IconButton} from '@/ui/kit/IconButton'
import {UnderlinedTitle} from '@/ui/kit/UnderlinedTitle'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'

interface HubHeadingProps {
  title: string
  description: string
  backLabel: string
  backTestID: string
}

/** The heading of a tab, with a button to leave the screen. */
export function HubHeading({title, description, backLabel, backTestID}: HubHeadingProps) {
  const router = useRouter()
  const styles = useThemedStyles(headingStyles)
  return (
    <View style={styles.heading}>
      <View style={styles.row}>
        <UnderlinedTitle>{title}</UnderlinedTitle>
        <IconButton
          round
          icon={ArrowLeft}
          iconSize={20}
          accessibilityLabel={backLabel}
          testID={backTestID}
          hitSlop={6}
          onPress={() => (router.canGoBack() ? router.back() : router.replace('/'))}
        />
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
    description: {
      marginTop: 8,
      paddingHorizontal: 4,
      fontSize: 13,
      lineHeight: 18,
      color: colors.muted,
    },
  })
