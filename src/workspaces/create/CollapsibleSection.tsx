/*
 * Shows a header that toggles the content below it. The open state is local to each section and
 * starts as open.
 */
import type {LucideIcon} from 'lucide-react-native'
import ChevronDown from 'lucide-react-native/icons/chevron-down'
import ChevronUp from 'lucide-react-native/icons/chevron-up'
import {type ReactNode, useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'

interface CollapsibleSectionProps {
  title: string
  Icon: LucideIcon
  /**
   * The parent creates these elements even while the section is closed; they are just not mounted.
   */
  children: ReactNode
}

/** A titled section that can be collapsed. */
export function CollapsibleSection({title, Icon, children}: CollapsibleSectionProps) {
  const {ink, muted} = useColors()
  // Not reported to the parent, so a section that is mounted again is open again.
  const [isOpen, setOpen] = useState(true)
  const Chevron = isOpen ? ChevronUp : ChevronDown
  // Collapsing unmounts the children rather than hiding them, which discards their local state.
  // Input that must survive a collapse has to live above this component, as the phase form of the
  // manual builder does.
  return (
    <View style={styles.section}>
      <Pressable
        accessibilityRole="button"
        aria-expanded={isOpen}
        onPress={() => setOpen(!isOpen)}
        style={({pressed}) => [styles.header, pressed && styles.pressed]}
      >
        <Icon size={16} color={muted} />
        <Text style={[styles.title, {color: ink}]}>{title}</Text>
        <Chevron size={18} color={muted} />
      </Pressable>
      {isOpen && <View style={styles.content}>{children}</View>}
    </View>
  )
}

const styles = StyleSheet.create({
  section: {gap: 8},
  header: {minHeight: 36, flexDirection: 'row', alignItems: 'center', gap: 8},
  title: {flex: 1, fontSize: 15, fontWeight: '600'},
  pressed: {opacity: 0.72},
  content: {gap: 10},
})
