import type {LucideIcon} from 'lucide-react-native'
import Calendar from 'lucide-react-native/icons/calendar'
import Check from 'lucide-react-native/icons/check'
import Clock from 'lucide-react-native/icons/clock'
import Leaf from 'lucide-react-native/icons/leaf'
import Scale from 'lucide-react-native/icons/scale'
import Target from 'lucide-react-native/icons/target'
import {Pressable, ScrollView, StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useProjectColors} from '@/ui/theme/projectColors'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AiSheetChip} from '../aiSheet/AiSheetChip'
import {todayAiCopy} from '../aiCopy'
import {todayCopy} from '../copy'
import {UserContextField} from '../aiSheet/UserContextField'
import {getPlanModeTexts, PLAN_MODES, type PlanMode} from './modes'
import type {Planner, PlannerState} from './planner'

const MODE_LOOKS: Record<PlanMode, {icon: LucideIcon; tone: 'amber' | 'ink' | 'green'}> = {
  balanced: {icon: Scale, tone: 'amber'},
  focus: {icon: Target, tone: 'ink'},
  catch_up: {icon: Clock, tone: 'ink'},
  light_day: {icon: Leaf, tone: 'green'},
}

const CHIP_ICONS = [Target, Clock, Leaf, Calendar]

interface PlanConfigProps {
  planner: Planner
  state: PlannerState
  workspaces: readonly Workspace[]
}

/** Settings of the day plan: mode, project and wishes. */
export function PlanConfig({planner, state, workspaces}: PlanConfigProps) {
  const themed = useThemedStyles(configStyles)
  const colors = useColors()
  const {planSheet} = todayCopy
  const {planChips} = todayAiCopy
  return (
    <>
      <View style={styles.words}>
        <Text accessibilityRole="header" style={themed.title}>
          {planSheet.cardTitle}
        </Text>
        <Text style={themed.text}>{planSheet.cardText}</Text>
      </View>

      <View style={styles.section}>
        <Text accessibilityRole="header" style={themed.heading}>
          {planSheet.modeHeading}
        </Text>
        <View role="radiogroup" aria-label={planSheet.modeHeading} style={styles.modes}>
          {PLAN_MODES.map(({id}) => (
            <ModeCard
              key={id}
              mode={id}
              isCurrent={id === state.mode}
              onPress={() => planner.setMode(id)}
            />
          ))}
        </View>
      </View>

      {state.mode === 'focus' && (
        <View style={styles.section}>
          <Text accessibilityRole="header" style={themed.heading}>
            {planSheet.focusHeading}
          </Text>
          <ScrollView
            horizontal
            showsHorizontalScrollIndicator={false}
            keyboardShouldPersistTaps="handled"
            style={styles.bleed}
            contentContainerStyle={styles.projects}
          >
            <AiSheetChip
              label={planSheet.noChoice}
              active={state.workspaceId === ''}
              onPress={() => planner.setWorkspace('')}
            />
            {workspaces.map(project => (
              <ProjectChip
                key={project.id}
                project={project}
                active={project.id === state.workspaceId}
                onPress={() => planner.setWorkspace(project.id)}
              />
            ))}
          </ScrollView>
        </View>
      )}

      <UserContextField
        heading={planSheet.considerHeading}
        placeholder={planSheet.contextPlaceholder}
        value={state.context}
        onChangeText={planner.setContext}
        chips={planChips.map((label, place) => ({label, icon: CHIP_ICONS[place] ?? Target}))}
        onAddWish={planner.addToUserContext}
      />

      <View style={styles.footer}>
        <View style={styles.note}>
          <Check size={16} color={colors.green} />
          <Text style={themed.note}>{planSheet.noChangesNote}</Text>
        </View>
        <PrimaryButton
          small
          label={planSheet.generate}
          onPress={() => void planner.generatePlan()}
        />
      </View>
    </>
  )
}

interface ProjectChipProps {
  project: Workspace
  active: boolean
  onPress: () => void
}

function ProjectChip({project, ...rest}: ProjectChipProps) {
  const {color} = useProjectColors(project)
  return <AiSheetChip {...rest} label={project.name} color={color} />
}

interface ModeCardProps {
  mode: PlanMode
  isCurrent: boolean
  onPress: () => void
}

function ModeCard({mode, isCurrent, onPress}: ModeCardProps) {
  const themed = useThemedStyles(configStyles)
  const colors = useColors()
  const {icon: Icon, tone} = MODE_LOOKS[mode]
  const {title, description} = getPlanModeTexts(mode)
  return (
    <Pressable
      role="radio"
      aria-checked={isCurrent}
      aria-label={`${title}. ${description}`}
      onPress={onPress}
      style={({pressed}) => [
        themed.mode,
        isCurrent && themed.currentMode,
        pressed && styles.pressed,
      ]}
    >
      <View style={styles.modeHead}>
        <Icon size={18} color={colors[tone]} style={styles.modeIcon} />
        <TruncatedText numberOfLines={2} style={themed.modeTitle}>
          {title}
        </TruncatedText>
      </View>
      <TruncatedText numberOfLines={2} style={themed.modeText}>
        {description}
      </TruncatedText>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  words: {gap: 4},
  section: {gap: 10},
  modes: {flexDirection: 'row', flexWrap: 'wrap', gap: 8},
  // On very small phones a long title wraps below its icon.
  modeHead: {flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 7},
  modeIcon: {flexShrink: 0},
  pressed: {opacity: 0.72},
  // Cancels the sheet's padding, so the row scrolls from edge to edge.
  bleed: {marginHorizontal: -16, flexGrow: 0},
  projects: {paddingHorizontal: 16, gap: 8},
  footer: {flexDirection: 'row', alignItems: 'center', gap: 12},
  note: {flex: 1, flexDirection: 'row', alignItems: 'center', gap: 8},
})

const configStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {fontSize: 18, lineHeight: 24, fontWeight: '600', color: colors.ink},
    text: {fontSize: 14, lineHeight: 20, color: colors.muted},
    heading: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    mode: {
      flexGrow: 1,
      flexBasis: '46%',
      minWidth: 0,
      gap: 4,
      paddingHorizontal: 10,
      paddingVertical: 12,
      borderRadius: radii.md,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    currentMode: {borderColor: colors.amber, backgroundColor: colors.amberSoft},
    modeTitle: {
      flexGrow: 1,
      flexShrink: 1,
      fontSize: 14,
      lineHeight: 19,
      fontWeight: '600',
      color: colors.ink,
    },
    modeText: {fontSize: 12, lineHeight: 16, color: colors.muted},
    note: {flex: 1, fontSize: 12, lineHeight: 16, color: colors.muted},
  })
