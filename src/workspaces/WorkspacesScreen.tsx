/*
 * Chooses between the workspace list and the detail view, and owns the creation modal and the
 * delete confirmation that go with them. The selection comes from useSelectedWorkspace: a defined
 * project switches to the details, and close leads back to the list. Both views receive the same
 * pull-to-refresh object and the same delete function, so deletion follows one path: permission
 * check, confirmation, then the store call with its error alert.
 */
import {useIsFocused} from 'expo-router'
import {useState} from 'react'
import {SafeAreaView} from 'react-native-safe-area-context'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import {assertWorkspaceCanEdit} from '@/data/store/workspacePermissions'
import type {Workspace} from '@/data/types'
import {useCompleteTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import {showAlert} from '@/platform/alerts'
import {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {useInitialTabLoading} from '@/ui/loaders/useInitialTabLoading'
import {useBackKey} from '@/ui/useBackKey'
import {ViewSwitch} from '@/ui/ViewSwitch'
import {lazyComponent} from '@/ui/lazyComponent'
import {workspacesCopy} from './copy'
import {WorkspaceDetailView} from './detail/WorkspaceDetailView'
import {WorkspacesListView} from './list/WorkspacesListView'
import {useSelectedWorkspace} from './useSelectedWorkspace'

/**
 * Loaded through a dynamic import, and rendered only while isCreating is true.
 */
const CreateJourneyModal = lazyComponent(() => import('./CreateJourneyModal'), 'CreateJourneyModal')

/** The projects tab: the list of workspaces, or the details of the selected one. */
export function WorkspacesScreen() {
  const workspaces = useDataSelector(data => data.workspaces)
  const isStoreLoading = useDataSelector(data => data.isLoading)
  const refreshAll = useDataSelector(data => data.refreshAll)
  const isFirstFrame = useInitialTabLoading()
  const pullRefresh = usePullRefresh(refreshAll)
  const completeTutorialAction = useCompleteTutorialAction()
  const {project, isGone, selectedId, open, close, deleteProject} = useSelectedWorkspace()
  const [isCreating, setCreating] = useState(false)
  const {user} = useAuth()
  // Rebuilt on each render, so the permission check sees the current workspaces and user.
  // askToDelete is a const declared further down, which works because it is first called during
  // rendering, after the whole module has been evaluated.
  const remove = askToDelete(deleteProject, workspaces, user?.id ?? null)
  // useIsFocused has to stay on the left of &&. With the operands swapped, the hook would be
  // skipped while no project is selected, and React requires the same hooks on each render.
  useBackKey(useIsFocused() && project !== undefined, close)
  // Without a project the view name falls back to 'list'; otherwise it is the selected id. The
  // same id is the key of the detail view, so selecting another workspace mounts a fresh one
  // instead of reusing local state.
  return (
    <SafeAreaView edges={['left', 'right']} style={{flex: 1}}>
      <ViewSwitch view={(project && selectedId) ?? 'list'}>
        {project ? (
          <WorkspaceDetailView
            key={selectedId}
            workspace={project}
            isGone={isGone}
            pullRefresh={pullRefresh}
            onBack={close}
            onDeleteWorkspace={remove}
          />
        ) : (
          <WorkspacesListView
            isLoading={isFirstFrame || isStoreLoading}
            workspaces={workspaces}
            pullRefresh={pullRefresh}
            onCreateWorkspace={() => setCreating(true)}
            onSelectWorkspace={({id}) => open(id)}
            onDeleteWorkspace={remove}
          />
        )}
      </ViewSwitch>
      {isCreating && (
        <CreateJourneyModal
          open
          onOpenChange={setCreating}
          onAiComplete={() => completeTutorialAction('aiProject')}
          onComplete={() => {
            // Closes the modal first and doesn't wait for the reload, so a slow refresh can't keep
            // it open.
            setCreating(false)
            void refreshAll()
          }}
        />
      )}
    </SafeAreaView>
  )
}

/**
 * Returns a function that asks before deleting a workspace. The store then offers to undo it. For members
 * who aren't the owner, deleting only means leaving the workspace.
 */
const askToDelete =
  (
    deleteProject: (workspaceId: string) => Promise<void>,
    workspaces: readonly Workspace[],
    currentUserId: string | null,
  ) =>
  ({id, name, userId}: Workspace) => {
    const texts = workspacesCopy.deleteDialog
    // Without permission, show an error instead of the confirmation.
    try {
      // Signals a missing permission by throwing, so the return in the catch block is what keeps
      // the confirmation from appearing.
      assertWorkspaceCanEdit(workspaces, id, currentUserId)
    } catch (error) {
      return showErrorAlert(texts.failed, error)
    }
    // A workspace without a userId counts as the user's own. For example, userId 'a' with current
    // user 'b' gives the member text, while undefined gives the owner text.
    const isMember = userId !== undefined && userId !== currentUserId
    // Handles the rejection here because the dialog button discards the promise with void.
    const remove = () =>
      deleteProject(id).catch((error: unknown) =>
        showErrorAlert(texts.failed, error, workspacesCopy.detail.tryAgain),
      )
    showAlert(texts.title, isMember ? texts.bodyForMember(name) : texts.body(name), [
      {text: texts.cancel, style: 'cancel'},
      {text: texts.confirm, style: 'destructive', onPress: () => void remove()},
    ])
  }
