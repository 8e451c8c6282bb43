/*
 * Shows workspaces as a list below a header with a title, a create button and filter tabs. The
 * chosen filter lives in the list component: the header changes it, and the rows are derived from
 * it again. One placeholder covers both loading and having no workspaces. The create buttons of
 * the header and of the empty state end in the same callback, but the header first finishes the
 * onboarding guide if it is showing.
 */
import Plus from 'lucide-react-native/icons/plus'
import Users from 'lucide-react-native/icons/users'
import {useMemo, useState} from 'react'
import {StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {OnboardingCoachmark} from '@/onboarding/OnboardingCoachmark'
import {useOnboarding} from '@/onboarding/OnboardingProvider'
import {Card} from '@/ui/kit/Card'
import {IconButton} from '@/ui/kit/IconButton'
import {UnderlinedTitle} from '@/ui/kit/UnderlinedTitle'
import type {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {TabScreenList} from '@/ui/listTools/TabScreenList'
import {TabLoadingState} from '@/ui/loaders/TabLoadingState'
import {EmptyStateActions} from '@/ui/kit/EmptyStateActions'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AnimatedWorkspaceTabs, type WorkspaceTabOption} from '../AnimatedWorkspaceTabs'
import {workspacesCopy} from '../copy'
import {matchesWorkspaceFilter, type WorkspaceFilter} from './cardFacts'
import {WorkspaceCard} from './WorkspaceCard'

interface WorkspacesListViewProps {
  isLoading: boolean
  workspaces: readonly Workspace[]
  pullRefresh: ReturnType<typeof usePullRefresh>
  onCreateWorkspace: () => void
  onSelectWorkspace: (workspace: Workspace) => void
  /** Must ask for confirmation, because the card doesn't. */
  onDeleteWorkspace: (workspace: Workspace) => void
}

/** The list of workspaces, with filters. */
export function WorkspacesListView({
  isLoading,
  workspaces,
  pullRefresh,
  onCreateWorkspace,
  onSelectWorkspace,
  onDeleteWorkspace,
}: WorkspacesListViewProps) {
  const [filter, setFilter] = useState<WorkspaceFilter>('All')
  // Keeps the same row objects until the workspaces or the filter change. The rows stay in the
  // order of `workspaces`, so any sorting has to happen before this component.
  const rows = useMemo(
    () =>
      workspaces
        .filter(workspace => matchesWorkspaceFilter(workspace, filter))
        .map(workspace => ({key: workspace.id, workspace})),
    [workspaces, filter],
  )
  // Loading is checked first, because an empty array doesn't mean "no workspaces" until loading
  // ends. The second check uses `workspaces` instead of `rows`, so a filter without matches
  // doesn't bring up the invitation to create a project.
  const placeholder = isLoading ? (
    <TabLoadingState variant="list" />
  ) : workspaces.length === 0 ? (
    <NoProjects onCreate={onCreateWorkspace} />
  ) : undefined
  // Rows are held back while loading even if some workspaces are already there, and pull to
  // refresh is left out. The callbacks go to the card without inline wrappers, because a new
  // function on each render would defeat its `memo`.
  return (
    <TabScreenList
      rows={isLoading ? [] : rows}
      typeOf={() => 'project'}
      renderRow={({workspace}) => (
        <View style={styles.row}>
          <WorkspaceCard
            workspace={workspace}
            onOpen={onSelectWorkspace}
            onDelete={onDeleteWorkspace}
          />
        </View>
      )}
      header={<Header filter={filter} onFilter={setFilter} onCreate={onCreateWorkspace} />}
      placeholder={placeholder}
      pullRefresh={isLoading ? undefined : pullRefresh}
    />
  )
}

/**
 * The values are compared with a workspace's `type` and `visibility`, so they must not be
 * translated; only the labels are. The labels are read on each call instead of once when the
 * module loads.
 */
const getFilterTabs = (): WorkspaceTabOption<WorkspaceFilter>[] => {
  const {all, personal, work, shared} = workspacesCopy.filters
  return [
    {value: 'All', label: all},
    {value: 'Personal', label: personal},
    {value: 'Work', label: work},
    {value: 'Shared', label: shared, icon: Users, iconOnly: true},
  ]
}

interface HeaderProps {
  filter: WorkspaceFilter
  onFilter: (filter: WorkspaceFilter) => void
  onCreate: () => void
}

function Header({filter, onFilter, onCreate}: HeaderProps) {
  const {selectedFill, selectedInk} = useColors()
  const {activeGuide, consumeGuide} = useOnboarding()
  const isGuided = activeGuide === 'project'
  const {myProjects, createProject, coachmark} = workspacesCopy.card
  // Consumes the guide only while it is the active one, and does so before `onCreate`, so the
  // coachmark is already dismissed when creation starts.
  const create = () => {
    if (isGuided) consumeGuide('project')
    onCreate()
  }
  // The tabs' top margin grows from 14 to 70 while the guide is showing, which moves the tabs and
  // the rows below them down by 56.
  return (
    <View style={styles.top}>
      <View style={styles.titleRow}>
        <UnderlinedTitle>{myProjects}</UnderlinedTitle>
        <OnboardingCoachmark
          label={coachmark}
          placement="below"
          testID="onboarding-project-coachmark"
          visible={isGuided}
        >
          <IconButton
            round
            icon={Plus}
            iconSize={20}
            color={selectedInk}
            accessibilityLabel={createProject}
            hitSlop={8}
            onPress={create}
            style={{backgroundColor: selectedFill}}
          />
        </OnboardingCoachmark>
      </View>
      {/* Makes room for the coachmark below the button. */}
      <AnimatedWorkspaceTabs
        value={filter}
        options={getFilterTabs()}
        onChange={onFilter}
        style={{marginTop: isGuided ? 70 : 14}}
      />
    </View>
  )
}

/**
 * Stands in for the rows when there are no workspaces at all.
 */
function NoProjects({onCreate}: {onCreate: () => void}) {
  const themed = useThemedStyles(emptyStyles)
  const {emptyTitle, emptyText, createProject} = workspacesCopy.card
  return (
    <Card style={styles.empty}>
      <Text accessibilityRole="header" style={themed.title}>
        {emptyTitle}
      </Text>
      <Text style={themed.text}>{emptyText}</Text>
      <EmptyStateActions primary={{label: createProject, icon: 'add', onPress: onCreate}} />
    </Card>
  )
}

/**
 * Later siblings are normally drawn over earlier ones. The `zIndex` values raise the title row
 * above the tabs, and the header's content above what follows, so the coachmark hanging below its
 * button isn't covered.
 */
const styles = StyleSheet.create({
  top: {paddingBottom: 16, zIndex: 1},
  titleRow: {
    minHeight: 62,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
    zIndex: 1,
  },
  row: {paddingBottom: 10},
  empty: {alignItems: 'center', paddingVertical: 28, gap: 8},
})

/**
 * These styles need the palette's colours, so they are built from it through `useThemedStyles`.
 * The layout styles above don't depend on the theme and are created once.
 */
const emptyStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {fontSize: 18, lineHeight: 24, fontWeight: '600', color: colors.ink},
    text: {
      marginBottom: 8,
      fontSize: 14,
      lineHeight: 20,
      textAlign: 'center',
      color: colors.muted,
    },
  })
