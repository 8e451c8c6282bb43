/*
 * Draws a centered placeholder in a Card: an icon, a title and, if given, a text and an action. An
 * empty text counts as none, so it leaves no gap.
 */
import Calendar from 'lucide-react-native/icons/calendar'
import CircleCheckBig from 'lucide-react-native/icons/circle-check-big'
import MapIcon from 'lucide-react-native/icons/map'
import NotebookText from 'lucide-react-native/icons/notebook-text'
import Search from 'lucide-react-native/icons/search'
import Sparkle from 'lucide-react-native/icons/sparkle'
import Trash2 from 'lucide-react-native/icons/trash-2'
import WifiOff from 'lucide-react-native/icons/wifi-off'
import type {ReactNode} from 'react'
import {View} from 'react-native'
import {Text} from '../Text'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'
import {Card} from './Card'
import {kitStyles} from './kitStyles'

/**
 * The keys are the names callers pass, and they can differ from the Lucide names: "magnify" draws
 * Search. The type of the icon prop is derived from these keys, so renaming one breaks type
 * checking wherever the old name is passed.
 */
const ICONS = {
  'star-four-points': Sparkle,
  'calendar-blank-outline': Calendar,
  'checkbox-marked-circle-outline': CircleCheckBig,
  magnify: Search,
  'map-outline': MapIcon,
  'note-text-outline': NotebookText,
  'trash-can-outline': Trash2,
  'wifi-off': WifiOff,
}

interface EmptyStateProps {
  title: string
  text?: string
  icon?: keyof typeof ICONS
  action?: ReactNode
}

export function EmptyState({title, text, icon = 'star-four-points', action}: EmptyStateProps) {
  const styles = useThemedStyles(kitStyles)
  const colors = useColors()
  // The variable is capitalized because JSX takes a lowercase tag for the name of a built-in
  // element.
  const Icon = ICONS[icon]
  return (
    <Card style={styles.empty}>
      <View style={styles.emptyIcon}>
        <Icon size={24} color={colors.ink} />
      </View>
      <Text style={styles.emptyTitle}>{title}</Text>
      {text ? <Text style={styles.emptyText}>{text}</Text> : null}
      {action ? <View style={styles.emptyAction}>{action}</View> : null}
    </Card>
  )
}
