import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import CircleCheck from 'lucide-react-native/icons/circle-check'
import Pencil from 'lucide-react-native/icons/pencil'
import {Pressable, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import type {WorkspacePhase} from '@/data/types'
import {BottomSheet} from '@/ui/BottomSheet'
import {CloseButton} from '@/ui/kit/CloseButton'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {isPhaseDone, isPhaseOverdue} from '../phaseSchedule'
import {workspacesCopy} from '../workspacesCopy'
import {getPhaseDates, getPhaseTitle, getPhaseUnitLabel} from './phaseTexts'

interface PhaseDetailSheetProps {
  phase: WorkspacePhase
  plannedStart: string | null
  visible: boolean
  onClose: () => void
  /** Only for the phase under way. */
  onToggleCompletion?: () => void
  onEdit?: () => void
}

const SNAP_POINTS = ['62%']

export function PhaseDetailSheet({
  phase,
  plannedStart,
  visible,
  onClose,
  onToggleCompletion,
  onEdit,
}: PhaseDetailSheetProps) {
  const themed = useThemedStyles(sheetStyles)
  const colors = useColors()
  const {bottom} = useSafeAreaInsets()
  const {overdue, phaseFooter, editPhase, completePhase} = workspacesCopy.detail
  const isOverdue = isPhaseOverdue(phase)
  const dates = getPhaseDates(phase, plannedStart)
  return (
    <BottomSheet
      visible={visible}
      title={getPhaseTitle(phase)}
      snapPoints={SNAP_POINTS}
      backdropOpacity={0.35}
      onClose={onClose}
    >
      <BottomSheetScrollView
        showsVerticalScrollIndicator={false}
        contentContainerStyle={[styles.content, {paddingBottom: Math.max(bottom, 16) + 8}]}
      >
        <View style={styles.top}>
          <Text style={themed.unit}>{getPhaseUnitLabel(phase)}</Text>
          <CloseButton label={workspacesCopy.phaseSheet.close} onPress={onClose} />
        </View>
        <Text accessibilityRole="header" style={themed.title}>
          {getPhaseTitle(phase)}
        </Text>
        {dates !== '' && (
          <Text style={[themed.dates, isOverdue && {color: colors.rose}]}>
            {isOverdue ? `${overdue}: ${dates}` : dates}
          </Text>
        )}
        <View style={themed.rule} />
        {phase.result ? <Text style={themed.result}>{phase.result}</Text> : null}
        <Text style={themed.footer}>{phaseFooter}</Text>
        <View style={styles.buttons}>
          {onEdit && (
            <Pressable
              accessibilityRole="button"
              onPress={() => {
                onClose()
                onEdit()
              }}
              style={({pressed}) => [themed.button, pressed && styles.pressed]}
            >
              <Pencil size={17} color={colors.ink} />
              <Text style={themed.label}>{editPhase}</Text>
            </Pressable>
          )}
          {onToggleCompletion && !isPhaseDone(phase) && (
            <Pressable
              accessibilityRole="button"
              onPress={() => {
                onToggleCompletion()
                onClose()
              }}
              style={({pressed}) => [themed.button, themed.complete, pressed && styles.pressed]}
            >
              <CircleCheck size={18} color={colors.selectedInk} />
              <Text style={[themed.label, {color: colors.selectedInk}]}>{completePhase}</Text>
            </Pressable>
          )}
        </View>
      </BottomSheetScrollView>
    </BottomSheet>
  )
}

const styles = StyleSheet.create({
  content: {paddingHorizontal: 20, paddingTop: 4},
  top: {flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between'},
  buttons: {marginTop: 20, gap: 10},
  pressed: {opacity: 0.78},
})

const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    unit: {fontSize: 12, fontWeight: '700', textTransform: 'uppercase', color: colors.muted},
    title: {marginTop: 6, fontSize: 24, lineHeight: 30, fontWeight: '600', color: colors.ink},
    dates: {marginTop: 6, fontSize: 14, lineHeight: 20, color: colors.muted},
    rule: {
      width: 44,
      height: 2,
      marginVertical: 16,
      borderRadius: 1,
      backgroundColor: colors.border,
    },
    result: {marginBottom: 14, fontSize: 16, lineHeight: 23, color: colors.text},
    footer: {fontSize: 14, lineHeight: 20, color: colors.muted},
    button: {
      minHeight: 50,
      paddingHorizontal: 14,
      borderRadius: 16,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 9,
    },
    complete: {borderColor: colors.selectedFill, backgroundColor: colors.selectedFill},
    label: {flexShrink: 1, fontSize: 15, fontWeight: '600', color: colors.ink},
  })
