import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'

/**
 * What happens on the device around a deletion. Until the service has agreed, everything is still there,
 * also what was never sent.
 */
export function useDeletions(onBeforeSessionExit: () => Promise<void>) {
  const {beginAccountDeletion, cancelAccountDeletion, completeAccountDeletion} = useAuth()
  const holdAccountData = useDataSelector(data => data.holdAccountData)
  const resetAccountData = useDataSelector(data => data.resetAccountData)
  const resumeAccountDataSync = useDataSelector(data => data.resumeAccountDataSync)
  return {
    onAccountDeletionStarted: async () => {
      await holdAccountData()
      beginAccountDeletion()
    },
    onAccountDeleted: async () => {
      // Nothing brings the account back, so whatever fails here doesn't keep the session from ending.
      await resetAccountData().catch(() => {})
      await onBeforeSessionExit()
      await completeAccountDeletion()
    },
    onAccountDeletionFailed: async () => {
      cancelAccountDeletion()
      resumeAccountDataSync()
    },
    onDeletionStarted: holdAccountData,
    onDeletionCompleted: async () => {
      await resetAccountData()
      resumeAccountDataSync()
    },
    onDeletionFailed: async () => resumeAccountDataSync(),
  }
}

export type DeletionSteps = ReturnType<typeof useDeletions>
