import {useState} from 'react'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {showAlert} from '@/platform/alerts'
import {settingsCopy} from '../copy'
import type {AccountDeletionHandlers} from '../useAccountDeletionHandlers'

/** Deletes the account, or only its data, after a confirmation. */
export function useConfirmedDeletion(steps: AccountDeletionHandlers) {
  const [running, setRunning] = useState<'account' | 'data' | null>(null)
  const {dataRows, dialogs} = settingsCopy

  /** Continues even if the panel is unmounted. */
  async function deleteAccount() {
    setRunning('account')
    try {
      await steps.onAccountDeletionStarted()
      await steps.requestDeletion('account')
      showAlert(dataRows.deleteAccount, dialogs.deleteAccountSuccess)
      await steps.onAccountDeleted()
    } catch (error) {
      await steps.onAccountDeletionFailed().catch(() => {})
      showErrorAlert(dataRows.deleteAccount, error, dialogs.deleteError)
    }
    setRunning(null)
  }

  async function deleteAllAccountData() {
    setRunning('data')
    try {
      await steps.onDeletionStarted()
      await steps.requestDeletion('data')
      await steps.onDeletionCompleted()
      showAlert(dataRows.deleteAll, dialogs.deleteDataSuccess)
    } catch (error) {
      await steps.onDeletionFailed().catch(() => {})
      showErrorAlert(dataRows.deleteAll, error, dialogs.deleteError)
    }
    setRunning(null)
  }

  const confirm = (title: string, question: string, run: () => Promise<void>) =>
    showAlert(title, question, [
      {text: dialogs.deleteCancel, style: 'cancel'},
      {text: dialogs.deleteConfirm, style: 'destructive', onPress: () => void run()},
    ])

  return {
    running,
    askAboutAccount: () => confirm(dataRows.deleteAccount, dialogs.deleteAccount, deleteAccount),
    askAboutData: () => confirm(dataRows.deleteAll, dialogs.deleteAllData, deleteAllAccountData),
  }
}
