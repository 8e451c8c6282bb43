/*
 * Draws a section's title with an optional caption below it and an optional action beside it. The
 * text block takes the free width, which pushes the action to the far edge, level with the bottom
 * of the text.
 */
import type {ReactNode} from 'react'
import {View} from 'react-native'
import {Text} from '../Text'
import {useThemedStyles} from '../theme/ThemeProvider'
import {kitStyles} from './kitStyles'

interface SectionHeaderProps {
  title: string
  caption?: string
  action?: ReactNode
}

export function SectionHeader({title, caption, action}: SectionHeaderProps) {
  const styles = useThemedStyles(kitStyles)
  return (
    <View style={styles.sectionHeader}>
      <View style={styles.sectionHeaderText}>
        <Text accessibilityRole="header" style={styles.sectionTitle}>
          {title}
        </Text>
        {caption ? <Text style={styles.sectionCaption}>{caption}</Text> : null}
      </View>
      {action}
    </View>
  )
}
