/*
 * Draws one project of the list as a card with its name, goal, assessment phase and a switch for
 * automatic mode. The card's colours come from the workspace through a tone object that is passed
 * down to the parts, while the status dot takes its colour from the theme. Pressing the card
 * selects the project, and pressing the switch reports the wanted mode to the caller. The card
 * stores neither the selection nor the mode.
 */
import {Pressable, StyleSheet, View} from 'react-native'
import type {PmPortfolioProject} from '@/data/model/aiTypes'
import type {Workspace} from '@/data/types'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii} from '@/ui/theme/palettes'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {getPhaseLine, knownStatus, STATUS_TONES} from './assessment'
import {getPmWorkspaceCardTone, type PmCardTone} from './cardTone'
import {pmCopy} from './copy'

/**
 * The entry is undefined if the portfolio holds nothing for this workspace. The card is drawn all
 * the same, with a neutral dot.
 */
interface ProjectCardProps {
  workspace: Workspace
  entry: PmPortfolioProject | undefined
  /** True if the assessments could not be loaded. */
  hasFailed: boolean
  onSelect: () => void
  onAutoPmChange: (autoMode: boolean) => Promise<void>
}

export function ProjectCard({
  workspace,
  entry,
  hasFailed,
  onSelect,
  onAutoPmChange,
}: ProjectCardProps) {
  const tone = getPmWorkspaceCardTone(workspace)
  const {name, goal} = workspace
  // The button has no children and fills the whole card behind the content. It comes first, so
  // later siblings lie above it, and those let touches pass through by their pointerEvents.
  // Without that, pressing the name or the goal would not open the project. The button needs its
  // own label because it contains no text.
  return (
    // The switch is next to the button, not inside: screen readers can't reach nested controls.
    <View style={[styles.card, {backgroundColor: tone.background, borderColor: tone.border}]}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={pmCopy.openProject(name)}
        onPress={onSelect}
        style={({pressed}) => [styles.press, pressed && styles.pressed]}
      />
      <View style={styles.words}>
        <TruncatedText numberOfLines={2} style={[styles.name, {color: tone.text}]}>
          {name}
        </TruncatedText>
        {Boolean(goal) && (
          <TruncatedText numberOfLines={2} style={[styles.goal, {color: tone.muted}]}>
            {goal}
          </TruncatedText>
        )}
      </View>
      <View style={[styles.divider, {backgroundColor: tone.divider}]} />
      <ProjectInfo
        entry={entry}
        hasFailed={hasFailed}
        workspace={workspace}
        tone={tone}
        onAutoPmChange={onAutoPmChange}
      />
    </View>
  )
}

/**
 * Selection is left out because the row below the divider never triggers it itself; presses beside
 * the switch fall through to the button behind.
 */
type ProjectInfoProps = Omit<ProjectCardProps, 'onSelect'> & {tone: PmCardTone}

function ProjectInfo({entry, hasFailed, workspace, tone, onAutoPmChange}: ProjectInfoProps) {
  const colors = useColors()
  const isLarge = useLargeText()
  // Without a status that knownStatus accepts, the dot gets the border colour instead of a tone.
  const status = knownStatus(entry?.assessment?.status)
  // A failed load replaces the phase line even if an entry exists, whereas the dot still follows
  // that entry's status.
  return (
    <View style={[styles.info, isLarge && styles.largeInfo]}>
      <View
        style={[
          styles.dot,
          {backgroundColor: status ? colors[STATUS_TONES[status]] : colors.border},
        ]}
      />
      <TruncatedText
        numberOfLines={1}
        style={[styles.phase, isLarge && styles.largePhase, {color: tone.muted}]}
      >
        {hasFailed ? pmCopy.failedTitle : getPhaseLine(entry?.assessment)}
      </TruncatedText>
      <AutoPmSwitch workspace={workspace} tone={tone} onChange={onAutoPmChange} />
    </View>
  )
}

interface AutoPmSwitchProps {
  workspace: Workspace
  tone: PmCardTone
  onChange: (autoMode: boolean) => Promise<void>
}

/** The same in dark mode, because the card is always light. */
const ON_COLOR = '#C47A11'

/**
 * The switch shows the workspace's value and keeps no copy. It therefore moves only when the
 * caller passes a workspace with the new mode, not at the moment of the press.
 */
function AutoPmSwitch({workspace, tone, onChange}: AutoPmSwitchProps) {
  const {isBusy, run} = useSingleFlight()
  // A missing mode counts as off, so the first press then asks for true.
  const isOn = workspace.autoMode ?? false
  // The switch is disabled and dimmed while a change is running, because each press sends the
  // opposite of the shown value and that value may not be updated yet. The result of the run is
  // dropped, so onChange has to report its own errors.
  return (
    <Pressable
      role="switch"
      aria-checked={isOn}
      aria-label={pmCopy.autoPmLabel(workspace.name)}
      disabled={isBusy}
      onPress={() => void run(() => onChange(!isOn))}
      style={({pressed}) => [styles.switch, (pressed || isBusy) && styles.dimmed]}
    >
      <View style={[styles.track, {backgroundColor: isOn ? ON_COLOR : tone.divider}]}>
        <View style={[styles.thumb, isOn && styles.thumbOn]} />
      </View>
      <Text style={[styles.switchLabel, {color: isOn ? ON_COLOR : tone.muted}]}>
        {pmCopy.autoPm}
      </Text>
    </Pressable>
  )
}

/**
 * The 'box-none' on the info row makes the row itself ignore touches while the switch inside still
 * receives them. The sizes of the track and thumb belong together: a height of 18 minus 2 of
 * padding on both sides leaves 14, exactly the thumb. Across, 30 minus 4 leaves 26, so the thumb
 * moves by 12 when alignSelf puts it at the end.
 */
const styles = StyleSheet.create({
  card: {borderRadius: radii.lg, borderWidth: 1, paddingHorizontal: 14, paddingTop: 14},
  press: {...StyleSheet.absoluteFill, borderRadius: radii.lg},
  pressed: {backgroundColor: 'rgba(23, 20, 17, 0.05)'},
  words: {gap: 3, paddingBottom: 12, pointerEvents: 'none'},
  name: {fontSize: 16, lineHeight: 21, fontWeight: '600'},
  goal: {fontSize: 13, lineHeight: 18},
  divider: {height: 1, pointerEvents: 'none'},
  info: {
    minHeight: 46,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    pointerEvents: 'box-none',
  },
  // With large text, the switch wraps below the phase.
  largeInfo: {flexWrap: 'wrap', paddingTop: 8, rowGap: 0},
  largePhase: {flexBasis: '80%'},
  dot: {width: 8, height: 8, borderRadius: 4, pointerEvents: 'none'},
  phase: {flex: 1, minWidth: 0, fontSize: 12, lineHeight: 16, pointerEvents: 'none'},
  switch: {
    minHeight: 44,
    marginLeft: 'auto',
    paddingLeft: 8,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
  },
  dimmed: {opacity: 0.6},
  track: {width: 30, height: 18, padding: 2, borderRadius: 9},
  thumb: {width: 14, height: 14, borderRadius: 7, backgroundColor: '#FFFEFB'},
  thumbOn: {alignSelf: 'flex-end'},
  switchLabel: {fontSize: 12, lineHeight: 16, fontWeight: '500'},
})
