import ArrowUpRight from 'lucide-react-native/icons/arrow-up-right'
import Check from 'lucide-react-native/icons/check'
import Plus from 'lucide-react-native/icons/plus'
import {Fragment, type ReactNode} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import type {Workspace, WorkspacePhase} from '@/data/types'
import {padToTwoDigits} from '@/i18n/units'
import {useToday} from '@/i18n/useToday'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useProjectColors} from '@/ui/theme/projectColors'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'
import {getDerivedPhasePlannedStart, getPhaseScheduleState} from '../phaseSchedule'
import {getPhaseDates, getPhaseTitle, getPhaseUnitLabel} from './phaseTexts'

/** The fields of a workspace or draft that the phases need. */
type PhaseProject = Pick<Workspace, 'color' | 'bgColor'> & {createdAt?: string | null}

interface PhaseRoadmapProps {
  phases: readonly WorkspacePhase[]
  workspace: PhaseProject
  /** Rendered below the phases. */
  withAddSlot?: ReactNode
  onOpenPhaseDetails?: (phase: WorkspacePhase) => void
}

/** The phases of a workspace in order. */
export function PhaseRoadmap({
  phases,
  workspace,
  withAddSlot,
  onOpenPhaseDetails,
}: PhaseRoadmapProps) {
  const themed = useThemedStyles(roadmapStyles)
  return (
    <View style={themed.frame}>
      {phases.map((phase, index) => (
        <Fragment key={phase.id ?? `${phase.title}-${index}`}>
          {index > 0 && <View style={themed.divider} />}
          <PhaseCard
            phase={phase}
            index={index}
            plannedStart={getDerivedPhasePlannedStart(phases, index, workspace.createdAt)}
            workspace={workspace}
            onOpenDetails={onOpenPhaseDetails}
          />
        </Fragment>
      ))}
      {withAddSlot && (
        <>
          {phases.length > 0 && <View style={[themed.divider, themed.dashed]} />}
          {withAddSlot}
        </>
      )}
    </View>
  )
}

export function PhaseAddRow({onPress}: {onPress: () => void}) {
  const themed = useThemedStyles(roadmapStyles)
  const {ink} = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      style={({pressed}) => [styles.addRow, pressed && styles.pressed]}
    >
      <View style={themed.addIcon}>
        <Plus size={18} color={ink} />
      </View>
      <Text style={themed.addLabel}>{workspacesCopy.detail.addPhase}</Text>
    </Pressable>
  )
}

interface PhaseCardProps {
  phase: WorkspacePhase
  /** Zero-based. */
  index: number
  plannedStart: string | null
  workspace: PhaseProject
  /** When missing, the card can't be pressed. */
  onOpenDetails?: (phase: WorkspacePhase) => void
}

export function PhaseCard({phase, index, plannedStart, workspace, onOpenDetails}: PhaseCardProps) {
  const themed = useThemedStyles(roadmapStyles)
  const colors = useColors()
  const state = getPhaseScheduleState(phase, useToday())
  const isDone = state === 'completed'
  const isOverdue = state === 'overdue'
  const texts = workspacesCopy.detail
  const statusLabel = isDone
    ? texts.phaseCompleted
    : isOverdue
      ? texts.phaseOverdue
      : texts.phaseActive
  const title = getPhaseTitle(phase)
  const dates = getPhaseDates(phase, plannedStart)
  const project = useProjectColors(workspace)
  const color = project.color ?? colors.ink
  return (
    <Pressable
      accessibilityRole={onOpenDetails && 'button'}
      accessibilityLabel={texts.phaseLabel(statusLabel, title)}
      disabled={!onOpenDetails}
      onPress={() => onOpenDetails?.(phase)}
      style={({pressed}) => [styles.card, isDone && themed.doneCard, pressed && styles.pressed]}
    >
      <View style={styles.side}>
        <View style={[styles.unit, {backgroundColor: project.bgColor ?? colors.cream}]}>
          <TruncatedText numberOfLines={1} style={[styles.unitText, {color}]}>
            {getPhaseUnitLabel(phase)}
          </TruncatedText>
        </View>
        <Text style={[styles.number, {color}]}>{padToTwoDigits(index + 1)}</Text>
      </View>
      <View style={styles.texts}>
        <View style={styles.heading}>
          <Text style={[themed.title, isDone && themed.doneTitle]}>{title}</Text>
          <ArrowUpRight size={18} color={colors.muted} />
        </View>
        {(isDone || isOverdue) && (
          <View style={[themed.badge, isDone ? styles.doneBadge : themed.lateBadge]}>
            {isDone && <Check size={12} color={colors.green} strokeWidth={2.6} />}
            <Text style={[themed.badgeText, isOverdue && themed.late]}>
              {isDone ? texts.completedBadge : texts.overdue}
            </Text>
          </View>
        )}
        {phase.result ? (
          <TruncatedText numberOfLines={3} style={themed.result}>
            {phase.result}
          </TruncatedText>
        ) : null}
        {dates !== '' && <Text style={[themed.dates, isOverdue && themed.late]}>{dates}</Text>}
      </View>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  pressed: {opacity: 0.78},
  card: {minHeight: 150, padding: 14, flexDirection: 'row', gap: 14},
  // Flexible width, because "week 2" in a large font would otherwise break inside the word.
  side: {minWidth: 70, maxWidth: 130, alignItems: 'flex-start', gap: 10},
  unit: {paddingHorizontal: 8, paddingVertical: 4, borderRadius: 12},
  unitText: {fontSize: 10, fontWeight: '700', textTransform: 'uppercase'},
  number: {fontSize: 34, lineHeight: 40, fontWeight: '600'},
  texts: {flex: 1, minWidth: 0, gap: 7},
  // No padding, because the badge has the same colour as its card.
  doneBadge: {paddingHorizontal: 0},
  heading: {flexDirection: 'row', alignItems: 'flex-start', gap: 8},
  addRow: {
    minHeight: 64,
    paddingHorizontal: 14,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
  },
})

const roadmapStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    frame: {
      borderRadius: 18,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      overflow: 'hidden',
    },
    divider: {borderTopWidth: 1, borderTopColor: colors.border},
    dashed: {borderStyle: 'dashed'},
    doneCard: {backgroundColor: colors.greenSoft},
    title: {
      flex: 1,
      minWidth: 0,
      fontSize: 17,
      lineHeight: 22,
      fontWeight: '600',
      color: colors.ink,
    },
    doneTitle: {color: colors.green, textDecorationLine: 'line-through'},
    badge: {
      alignSelf: 'flex-start',
      paddingHorizontal: 8,
      paddingVertical: 3,
      borderRadius: 999,
      backgroundColor: colors.greenSoft,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 4,
    },
    lateBadge: {backgroundColor: colors.roseSoft},
    badgeText: {fontSize: 11, fontWeight: '600', color: colors.green},
    late: {color: colors.rose},
    result: {fontSize: 14, lineHeight: 20, color: colors.text},
    dates: {fontSize: 13, lineHeight: 18, color: colors.muted},
    addIcon: {
      width: 36,
      height: 36,
      borderRadius: 18,
      borderWidth: 1,
      borderColor: colors.border,
      alignItems: 'center',
      justifyContent: 'center',
    },
    addLabel: {fontSize: 15, fontWeight: '500', color: colors.ink},
  })
