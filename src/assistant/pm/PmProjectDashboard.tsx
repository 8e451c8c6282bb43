/*
 * Draws the project manager's main screen purely from its props: a heading block, the portfolio
 * summary, and then the projects. Loading, refreshing, retrying and selecting are all left to
 * callbacks of the caller. The list part gets the same props as the whole screen and shows either
 * placeholders, a single message or one card per project. Workspaces and portfolio state are
 * separate inputs, so the list has to cope with one being ready before the other.
 */
import {useMemo} from 'react'
import {StyleSheet, View} from 'react-native'
import type {PmPortfolioState} from '@/data/model/aiTypes'
import type {Workspace} from '@/data/types'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {ScriptTitle} from '@/ui/kit/ScriptTitle'
import {StateMessage} from '@/ui/kit/StateMessage'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {sortProjectsByUrgency} from './assessment'
import {pmCopy} from './copy'
import {ProjectCard} from './ProjectCard'
import {SummaryCard} from './SummaryCard'

interface PmProjectDashboardProps {
  workspaces: readonly Workspace[]
  isWorkspacesLoading: boolean
  portfolioState: PmPortfolioState
  onRefreshSummary: () => void
  onRetryLoad: () => void
  onSelectProject: (workspace: Workspace) => void
  /** Never rejects: errors are shown as an alert. */
  onAutoPmChange: (workspace: Workspace, autoMode: boolean) => Promise<void>
}

/** Lists all projects, the most urgent ones first. */
export function PmProjectDashboard(props: PmProjectDashboardProps) {
  const themed = useThemedStyles(dashboardStyles)
  const {workspaces, isWorkspacesLoading, portfolioState, onRefreshSummary} = props
  // The count is passed as null while workspaces load, so that the summary card does not treat a
  // list that is still empty as having no projects.
  return (
    <View style={styles.dashboard}>
      <View>
        <ScriptTitle
          accessibilityRole="header"
          numberOfLines={1}
          adjustsFontSizeToFit
          style={themed.title}
        >
          AI Project Manager
        </ScriptTitle>
        <View style={themed.stroke} />
        <Text style={themed.subtitle}>{pmCopy.dashboardSubtitle}</Text>
      </View>
      <SummaryCard
        state={portfolioState}
        projectCount={isWorkspacesLoading ? null : workspaces.length}
        onRefresh={onRefreshSummary}
      />
      <Projects {...props} />
    </View>
  )
}

function Projects({
  workspaces,
  isWorkspacesLoading,
  portfolioState,
  onRetryLoad,
  onSelectProject,
  onAutoPmChange,
}: PmProjectDashboardProps) {
  const themed = useThemedStyles(dashboardStyles)
  const {status, projects, error} = portfolioState
  // The sort runs before the early returns because React needs the same hooks in the same order on
  // each render. It is repeated only when one of the two arrays is a new object.
  const cards = useMemo(() => sortProjectsByUrgency(workspaces, projects), [workspaces, projects])
  // Placeholders appear only while there is nothing to show yet. If the status is 'loading' but 3
  // portfolio entries are present, the check is false and the cards stay visible during the
  // reload.
  if (isWorkspacesLoading || (status === 'loading' && projects.length === 0)) return <Skeletons />
  // An empty list has two meanings here: after a failed portfolio load it shows the error with a
  // retry button, otherwise it shows a hint that there are no projects.
  if (workspaces.length === 0) {
    const hasFailed = status === 'failed'
    return (
      <StateMessage
        aria-live="polite"
        title={hasFailed ? pmCopy.loadProjectsFailed : pmCopy.noProjects}
        text={hasFailed ? error : pmCopy.noProjectsHint}
        style={themed.message}
      >
        {hasFailed && <PrimaryButton label={pmCopy.retry} onPress={onRetryLoad} />}
      </StateMessage>
    )
  }
  // A failed portfolio load does not hide existing workspaces. Each card is told about the failure
  // and can still be opened.
  return cards.map(({workspace, entry}) => (
    <ProjectCard
      key={workspace.id}
      workspace={workspace}
      entry={entry}
      hasFailed={status === 'failed'}
      onSelect={() => onSelectProject(workspace)}
      onAutoPmChange={autoMode => onAutoPmChange(workspace, autoMode)}
    />
  ))
}

/**
 * The widths also serve as React keys in a skeleton card, so no value may occur twice.
 */
const BARS = ['38%', '100%', '72%'] as const

function Skeletons() {
  const themed = useThemedStyles(dashboardStyles)
  return [0, 1, 2, 3].map(card => (
    <View key={card} aria-hidden style={themed.skeleton}>
      {BARS.map(width => (
        <View key={width} style={[themed.bar, {width}]} />
      ))}
    </View>
  ))
}

const styles = StyleSheet.create({dashboard: {gap: 12}})

const dashboardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {fontFamily: 'CaveatRegular', fontSize: 40, lineHeight: 46, color: colors.ink},
    stroke: {
      width: 120,
      height: 3,
      marginTop: 2,
      marginLeft: 4,
      borderRadius: 2,
      backgroundColor: colors.amber,
      transform: [{rotate: '-1deg'}],
    },
    subtitle: {marginTop: 10, fontSize: 13, lineHeight: 18, color: colors.muted},
    message: {
      alignItems: 'center',
      gap: 8,
      padding: 22,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    skeleton: {
      gap: 10,
      padding: 16,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    bar: {height: 12, borderRadius: 6, backgroundColor: colors.cream},
  })
