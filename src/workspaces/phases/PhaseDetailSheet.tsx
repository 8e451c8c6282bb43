import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import CircleCheck from 'lucide-react-native/icons/circle-check'
import Pencil from 'lucide-react-native/icons/pencil'
import {StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import type {WorkspacePhase} from '@/data/types'
import {BottomSheet} from '@/ui/BottomSheet'
import {Button} from '@/ui/kit/Button'
import {CloseButton} from '@/ui/kit/CloseButton'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'
import {isPhaseDone, isPhaseOverdue} from '../phaseSchedule'
import {getPhaseDates, getPhaseTitle, getPhaseUnitLabel} from './phaseTexts'

interface PhaseDetailSheetProps {
  phase: WorkspacePhase
  plannedStart: string | null
  visible: boolean
  onClose: () => void
  /** Set only for the current phase. */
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
            <Button
              tone="outline"
              icon={Pencil}
              label={editPhase}
              onPress={() => {
                onClose()
                onEdit()
              }}
              labelStyle={styles.label}
              style={[styles.button, {backgroundColor: colors.surface}]}
            />
          )}
          {onToggleCompletion && !isPhaseDone(phase) && (
            <Button
              icon={CircleCheck}
              iconSize={18}
              label={completePhase}
              onPress={() => {
                onToggleCompletion()
                onClose()
              }}
              labelStyle={styles.label}
              style={styles.button}
            />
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
  button: {minHeight: 50, paddingHorizontal: 14, borderRadius: 16, gap: 9},
  label: {fontSize: 15},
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
  })
