import Calendar from 'lucide-react-native/icons/calendar'
import CircleCheck from 'lucide-react-native/icons/circle-check'
import FileText from 'lucide-react-native/icons/file-text'
import {Pressable, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import type {DraftKind} from '../capture/drafts'
import {quickCreateCopy} from './copy'
import {CREATABLE_KINDS} from './kinds'

const ICONS = {task: CircleCheck, event: Calendar, note: FileText}

/** The kinds of records that can be filled in by hand. */
export function ManualCreate({onOpen}: {onOpen: (kind: DraftKind) => void}) {
  const styles = useThemedStyles(manualStyles)
  const colors = useColors()
  return (
    <View style={styles.manual}>
      <View style={styles.divider}>
        <View style={styles.line} />
        <Text style={styles.dividerLabel}>{quickCreateCopy.orManual}</Text>
        <View style={styles.line} />
      </View>
      <View style={styles.modes}>
        {CREATABLE_KINDS.map(kind => {
          const Icon = ICONS[kind]
          return (
            <Pressable
              key={kind}
              accessibilityRole="button"
              onPress={() => onOpen(kind)}
              style={({pressed}) => [styles.mode, pressed && styles.pressed]}
            >
              <Icon size={18} color={colors.ink} />
              <Text style={styles.modeLabel}>{quickCreateCopy[kind]}</Text>
            </Pressable>
          )
        })}
      </View>
    </View>
  )
}

const manualStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    manual: {gap: 12},
    divider: {flexDirection: 'row', alignItems: 'center', gap: 10},
    line: {flex: 1, height: StyleSheet.hairlineWidth, backgroundColor: colors.border},
    dividerLabel: {
      flexShrink: 1,
      fontSize: 11,
      fontWeight: '500',
      textAlign: 'center',
      textTransform: 'uppercase',
      letterSpacing: 0.4,
      color: colors.muted,
    },
    modes: {flexDirection: 'row', gap: 8},
    mode: {
      flex: 1,
      minHeight: 48,
      paddingHorizontal: 8,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: colors.border,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 8,
      backgroundColor: colors.surface,
    },
    modeLabel: {flexShrink: 1, fontSize: 14, fontWeight: '500', color: colors.ink},
    pressed: {opacity: 0.78},
  })
