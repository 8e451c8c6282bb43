/*
 * Renders the manual half of quick create: a labelled divider, a button for each draft kind, and a
 * row for recording a meeting if a handler for it is given. Nothing is created here. A press only
 * passes the kind to onOpen or calls onRecordMeeting, and the parent decides what follows. One
 * disabled flag blocks both sorts of button. With large text, the kind buttons change from equal
 * columns to wrapping buttons as wide as their content.
 */
import Calendar from 'lucide-react-native/icons/calendar'
import ChevronRight from 'lucide-react-native/icons/chevron-right'
import CircleCheck from 'lucide-react-native/icons/circle-check'
import FileText from 'lucide-react-native/icons/file-text'
import Mic from 'lucide-react-native/icons/mic'
import {Pressable, StyleSheet, View} from 'react-native'
import {Button} from '@/ui/kit/Button'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import type {DraftKind} from '@/voice/capture/drafts'
import {quickCreateCopy} from './copy'

/**
 * The order here is the order of the buttons. "as const" keeps each entry a pair with a literal
 * kind; without it, kind would widen and could no longer index quickCreateCopy or be passed to
 * onOpen. A new kind also needs a label under the same key in quickCreateCopy.
 */
const KINDS = [
  ['task', CircleCheck],
  ['event', Calendar],
  ['note', FileText],
] as const

interface ManualCreateProps {
  /** Set while the drafts are being created, because most buttons close the sheet. */
  disabled: boolean
  onOpen: (kind: DraftKind) => void
  /** Undefined if this device can't record meetings. */
  onRecordMeeting?: () => void
}

/** Buttons to create items without voice input. */
export function ManualCreate({disabled, onOpen, onRecordMeeting}: ManualCreateProps) {
  const styles = useThemedStyles(manualStyles)
  const colors = useColors()
  // The large styles come last in their arrays because later entries win: flexBasis 'auto'
  // replaces 0 and the padding of 12 replaces 6.
  const isLarge = useLargeText()
  return (
    <View style={styles.manual}>
      <View style={styles.divider}>
        <View style={styles.line} />
        <Text style={styles.dividerLabel}>{quickCreateCopy.orManual}</Text>
        <View style={styles.line} />
      </View>
      <View style={[styles.modes, isLarge && styles.largeModes]}>
        {KINDS.map(([kind, Icon]) => (
          <Button
            key={kind}
            tone="outline"
            icon={Icon}
            iconSize={18}
            label={quickCreateCopy[kind]}
            disabled={disabled}
            disabledOpacity={1}
            onPress={() => onOpen(kind)}
            style={[styles.card, styles.mode, isLarge && styles.largeMode]}
            labelStyle={styles.modeLabel}
          />
        ))}
      </View>
      {onRecordMeeting && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={quickCreateCopy.meetingRecording}
          accessibilityHint={quickCreateCopy.meetingRecordingSubtitle}
          disabled={disabled}
          onPress={onRecordMeeting}
          style={({pressed}) => [styles.card, styles.meeting, pressed && styles.pressed]}
        >
          <Mic size={18} color={colors.ink} />
          <View style={styles.meetingTexts}>
            <Text style={styles.modeLabel}>{quickCreateCopy.meetingRecording}</Text>
            <Text style={styles.meetingSubtitle}>{quickCreateCopy.meetingRecordingSubtitle}</Text>
          </View>
          <ChevronRight size={18} color={colors.muted} />
        </Pressable>
      )}
    </View>
  )
}

/**
 * The shared card style comes first, and mode or meeting adds to it. A flexBasis of 0 with equal
 * growth makes the kind buttons equally wide whatever their labels: in a row of 340, two gaps of 8
 * leave 324, so each gets 108. Cards have a minHeight, not a height, so that they can grow with
 * their text.
 */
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
    card: {
      minHeight: 48,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: colors.border,
      flexDirection: 'row',
      alignItems: 'center',
      backgroundColor: colors.surface,
    },
    mode: {flexGrow: 1, flexShrink: 1, flexBasis: 0, paddingHorizontal: 6, gap: 6},
    // With large fonts, buttons that don't fit wrap to the next row.
    largeModes: {flexWrap: 'wrap'},
    largeMode: {flexBasis: 'auto', paddingHorizontal: 12},
    meeting: {paddingHorizontal: 14, paddingVertical: 10, gap: 12},
    meetingTexts: {flex: 1, minWidth: 0, gap: 2},
    meetingSubtitle: {fontSize: 12, color: colors.muted},
    modeLabel: {flexShrink: 1, fontSize: 14, fontWeight: '500', color: colors.ink},
    pressed: {opacity: 0.78},
  })
