import {useIsFocused} from 'expo-router'
import {useState} from 'react'
import {SafeAreaView} from 'react-native-safe-area-context'
import {tellFailure} from '@/auth/api/tellFailure'
import {findRecord, useDataSelector} from '@/data/context'
import type {Workspace} from '@/data/types'
import {useOnboarding} from '@/onboarding/OnboardingProvider'
import {showAlert} from '@/platform/alerts'
import {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {useInitialTabLoading} from '@/ui/loaders/useInitialTabLoading'
import {useBackKey} from '@/ui/useBackKey'
import {ViewSwitch} from '@/ui/ViewSwitch'
import {whenNeeded} from '@/ui/whenNeeded'
import {WorkspaceDetailView} from './detail/WorkspaceDetailView'
import {WorkspacesListView} from './list/WorkspacesListView'
import {workspacesCopy} from './workspacesCopy'

const CreateJourneyModal = whenNeeded(() => import('./CreateJourneyModal'), 'CreateJourneyModal')

/** The projects tab: all projects, or the one that is open. */
export function WorkspacesScreen() {
  const workspaces = useDataSelector(data => data.workspaces)
  const isStoreLoading = useDataSelector(data => data.isLoading)
  const refreshAll = useDataSelector(data => data.refreshAll)
  const isFirstFrame = useInitialTabLoading()
  const pullRefresh = usePullRefresh(refreshAll)
  const {completeStep} = useOnboarding()
  const [selectedId, select] = useState<string | null>(null)
  // A project that was just made gets another id from the service, and stays open.
  const selected = useDataSelector(data =>
    selectedId === null ? undefined : findRecord(data, 'workspace', data.getCurrentId(selectedId)),
  )
  const getCurrentId = useDataSelector(data => data.getCurrentId)
  const [isCreating, setCreating] = useState(false)
  const remove = useDeletion(id => select(now => (now && getCurrentId(now) === id ? null : now)))
  useBackKey(useIsFocused() && selected !== undefined, () => select(null))
  return (
    <SafeAreaView edges={['left', 'right']} style={{flex: 1}}>
      <ViewSwitch view={(selected && selectedId) ?? 'list'}>
        {selected ? (
          <WorkspaceDetailView
            key={selectedId}
            workspace={selected}
            pullRefresh={pullRefresh}
            onBack={() => select(null)}
            onDeleteWorkspace={remove}
          />
        ) : (
          <WorkspacesListView
            isLoading={isFirstFrame || isStoreLoading}
            workspaces={workspaces}
            pullRefresh={pullRefresh}
            onCreateWorkspace={() => setCreating(true)}
            onSelectWorkspace={({id}) => select(id)}
            onDeleteWorkspace={remove}
          />
        )}
      </ViewSwitch>
      {isCreating && (
        <CreateJourneyModal
          open
          onOpenChange={setCreating}
          onAiComplete={() => void completeStep('project')}
          onComplete={() => {
            setCreating(false)
            void refreshAll()
          }}
        />
      )}
    </SafeAreaView>
  )
}

/** Asks before, and the store offers to undo it. */
function useDeletion(onDeleted: (workspaceId: string) => void) {
  const deleteWorkspace = useDataSelector(data => data.deleteWorkspace)
  return ({id, name}: Workspace) => {
    const texts = workspacesCopy.deleteDialog
    const remove = () =>
      deleteWorkspace(id).then(
        () => onDeleted(id),
        (error: unknown) => tellFailure(texts.failed, error, workspacesCopy.detail.tryAgain),
      )
    showAlert(texts.title, texts.body(name), [
      {text: texts.cancel, style: 'cancel'},
      {text: texts.confirm, style: 'destructive', onPress: () => void remove()},
    ])
  }
}
