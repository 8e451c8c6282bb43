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
 * What happens on the device around a deletion. Until the service has agreed, everything is still there,
 * also what was never sent.
 */
export function useAccountDeletionHandlers(onBeforeSessionExit: () => Promise<void>) {
  const {apiFetch, refreshUser, user, ...auth} = useAuth()
  const {beginAccountDeletion, cancelAccountDeletion, completeAccountDeletion} = auth
  const holdAccountData = useDataSelector(data => data.pauseAccountDataSync)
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
      await holdAccountData()
      beginAccountDeletion()
    },
    onAccountDeleted: async () => {
      // Nothing brings the account back, so whatever fails here doesn't keep the session from ending.
      await clearLocalAccountData().catch(() => {})
      if (user) deletePersistedDrafts(user.id)
      await onBeforeSessionExit()
      await completeAccountDeletion()
    },
    onAccountDeletionFailed: async () => {
      cancelAccountDeletion()
      resumeAccountDataSync()
    },
    onDeletionStarted: holdAccountData,
    onDeletionCompleted: async () => {
      await clearLocalAccountData()
      resumeAccountDataSync()
      // What was connected to the account went with its data.
      refreshUser().catch(() => {})
      void preloadSettingsData(apiFetch, user)
    },
    onDeletionFailed: async () => resumeAccountDataSync(),
  }
}

export type AccountDeletionHandlers = ReturnType<typeof useAccountDeletionHandlers>
