import MaterialCommunityIcons from '@expo/vector-icons/MaterialCommunityIcons'
import type {ComponentProps, ReactNode} from 'react'
import {View} from 'react-native'
import {Text} from '../Text'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'
import {Card} from './Card'
import {kitStyles} from './kitStyles'

interface EmptyStateProps {
  title: string
  text?: string
  icon?: ComponentProps<typeof MaterialCommunityIcons>['name']
  action?: ReactNode
}

export function EmptyState({title, text, icon = 'star-four-points', action}: EmptyStateProps) {
  const styles = useThemedStyles(kitStyles)
  const colors = useColors()
  return (
    <Card style={styles.empty}>
      <View style={styles.emptyIcon}>
        <MaterialCommunityIcons name={icon} size={24} color={colors.ink} />
      </View>
      <Text style={styles.emptyTitle}>{title}</Text>
      {text ? <Text style={styles.emptyText}>{text}</Text> : null}
      {action ? <View style={styles.emptyAction}>{action}</View> : null}
    </Card>
  )
}
