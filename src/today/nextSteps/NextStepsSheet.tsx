import ArrowUpRight from 'lucide-react-native/icons/arrow-up-right'
import Check from 'lucide-react-native/icons/check'
import X from 'lucide-react-native/icons/x'
import {ActivityIndicator, StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {todayAiCopy} from '../aiCopy'
import {AiSheet} from '../aiSheet/AiSheet'
import {AiSheetCard} from '../aiSheet/AiSheetCard'
import {chosenWorkspace, type NextStepsFinderState} from './nextStepsFinder'
import {NextStepsInput} from './NextStepsInput'
import {NextStepsResult} from './NextStepsResult'
import type {NextStepsSheetProps} from './sheetProps'
import {useNextStepsFinder} from './useNextStepsFinder'

/** Suggests next steps in the user's projects; the selected ones become tasks. */
export function NextStepsSheet(props: NextStepsSheetProps) {
  const {visible, workspaces, onClose} = props
  const colors = useColors()
  const {finder, state} = useNextStepsFinder(props)
  const {phase, added} = state
  const texts = todayAiCopy.nextSteps
  return (
    <AiSheet
      visible={visible}
      title={texts.title}
      step={phase}
      onClose={onClose}
      header={<Header />}
    >
      {phase === 'input' && (
        <NextStepsInput finder={finder} state={state} workspaces={workspaces} />
      )}
      {phase === 'loading' && <Searching workspace={chosenWorkspace(state, workspaces)} />}
      {phase === 'result' && (
        <NextStepsResult finder={finder} state={state} workspaces={workspaces} />
      )}
      {phase === 'success' && added && (
        <AiSheetCard
          picture={<Check size={30} color={colors.green} />}
          title={added.count > 1 ? texts.stepsAdded : texts.stepAdded}
          text={addedText(added)}
        >
          <View style={styles.buttons}>
            <PrimaryButton variant="outline" label={texts.findMore} onPress={finder.findAnother} />
            <PrimaryButton label={texts.close} onPress={onClose} />
          </View>
        </AiSheetCard>
      )}
      {phase === 'error' && (
        <AiSheetCard
          tone="rose"
          picture={<X size={30} color={colors.rose} />}
          title={state.error || texts.findFailed}
          text={texts.retryHint}
        >
          <View style={styles.buttons}>
            <PrimaryButton label={texts.retry} onPress={() => void finder.retry()} />
            <PrimaryButton
              variant="soft"
              label={texts.changeContext}
              onPress={finder.changeContext}
            />
          </View>
        </AiSheetCard>
      )}
    </AiSheet>
  )
}

function addedText({target, count, workspace}: NonNullable<NextStepsFinderState['added']>) {
  const {addedToToday, addedToProject} = todayAiCopy.nextSteps
  const text = target === 'today' ? addedToToday(count) : addedToProject(count)
  return workspace ? `${text} · ${workspace.name}` : text
}

function Header() {
  const themed = useThemedStyles(sheetStyles)
  const colors = useColors()
  const {title, subtitle} = todayAiCopy.nextSteps
  return (
    <View style={styles.header}>
      <View style={themed.tile}>
        <ArrowUpRight size={22} color={colors.violet} />
      </View>
      <View style={styles.words}>
        <Text accessibilityRole="header" style={themed.title}>
          {title}
        </Text>
        <Text style={themed.text}>{subtitle}</Text>
      </View>
    </View>
  )
}

function Searching({workspace}: {workspace: Workspace | undefined}) {
  const themed = useThemedStyles(sheetStyles)
  const colors = useColors()
  const {nextSteps, nextStepsLoading} = todayAiCopy
  return (
    <AiSheetCard
      picture={<ActivityIndicator size="large" color={colors.amber} />}
      title={nextSteps.searching}
      text={workspace ? nextSteps.analyzeWorkspace(workspace.name) : nextSteps.analyzeActive}
    >
      <View style={styles.lines}>
        {nextStepsLoading.map(line => (
          <View key={line} style={styles.line}>
            <View style={themed.dot} />
            <Text style={themed.text}>{line}</Text>
          </View>
        ))}
      </View>
    </AiSheetCard>
  )
}

const styles = StyleSheet.create({
  header: {flexDirection: 'row', alignItems: 'center', gap: 12},
  words: {flex: 1, gap: 2},
  buttons: {alignSelf: 'stretch', gap: 10},
  lines: {gap: 10},
  line: {flexDirection: 'row', alignItems: 'center', gap: 10},
})

const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    tile: {
      width: 44,
      height: 44,
      borderRadius: 14,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.violetSoft,
    },
    title: {fontSize: 20, lineHeight: 26, fontWeight: '600', color: colors.ink},
    text: {flexShrink: 1, fontSize: 14, lineHeight: 19, color: colors.muted},
    dot: {width: 6, height: 6, borderRadius: 3, backgroundColor: colors.amber},
  })
