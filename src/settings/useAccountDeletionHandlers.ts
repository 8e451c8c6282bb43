import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import {deletePersistedDrafts} from '@/editors/draftPersistence'
import {deleteRecordingsOf} from '@/meetings/recording/deleteRecordings'
import {unsentEdits} from '@/note-editor/kit/unsentEdits'
import {deleteNoteRecordings} from '@/note-editor/toolbar/noteRecordingKey'
import {sweepTodayPlanDrafts} from '@/today/plan/drafts'
import {requestDeletion} from './requestDeletion'
import {preloadSettingsData} from './settingsCache'

/**
 * Steps on this device before and after a deletion. Local data, including queued changes, is
 * deleted only after the service has confirmed.
 */
export function useAccountDeletionHandlers(onBeforeSessionExit: () => Promise<void>) {
  const {apiFetch, refreshUser, user, ...auth} = useAuth()
  const {beginAccountDeletion, cancelAccountDeletion, completeAccountDeletion} = auth
  const pauseSync = useDataSelector(data => data.pauseAccountDataSync)
  const resetAccountData = useDataSelector(data => data.resetAccountData)
  const resumeAccountDataSync = useDataSelector(data => data.resumeAccountDataSync)
  async function clearLocalAccountData() {
    await resetAccountData()
    if (!user) return
    const steps = [
      deleteRecordingsOf,
      deleteNoteRecordings,
      unsentEdits.removeAll,
      sweepTodayPlanDrafts,
    ]
    await Promise.all(steps.map(step => step(user.id)))
  }
  return {
    requestDeletion: (what: 'account' | 'data') =>
      requestDeletion(what, {apiFetch, isAccountGone: auth.isAccountGone}),
    onAccountDeletionStarted: async () => {
      await pauseSync()
      beginAccountDeletion()
    },
    onAccountDeleted: async () => {
      // The account no longer exists, so errors here must not keep the session open.
      await clearLocalAccountData().catch(() => {})
      if (user) deletePersistedDrafts(user.id)
      await onBeforeSessionExit()
      await completeAccountDeletion()
    },
    onAccountDeletionFailed: async () => {
      cancelAccountDeletion()
      resumeAccountDataSync()
    },
    onDeletionStarted: pauseSync,
    onDeletionCompleted: async () => {
      await clearLocalAccountData()
      resumeAccountDataSync()
      // The service has also removed the account's connections, so reload the user.
      refreshUser().catch(() => {})
      void preloadSettingsData(apiFetch, user)
    },
    onDeletionFailed: async () => resumeAccountDataSync(),
  }
}

export type AccountDeletionHandlers = ReturnType<typeof useAccountDeletionHandlers>
