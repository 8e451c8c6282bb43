import {useState} from 'react'

export type IntegrationId = 'googleCalendar' | 'telegramBot'
type Action = 'connect' | 'sync' | 'disconnect'

/**
 * Shared state of the integrations: only one action runs at a time, and there is one error message.
 */
export function useIntegrationActions() {
  const [busy, setBusy] = useState<Action | null>(null)
  const [errorText, setErrorText] = useState<string | null>(null)
  const [openId, setOpenId] = useState<IntegrationId | null>(null)

  /** `explain` returns the error message for a failure. */
  async function run(
    action: Action,
    work: () => Promise<unknown>,
    explain: (error: unknown) => string | Promise<string>,
  ) {
    setBusy(action)
    setErrorText(null)
    try {
      await work()
    } catch (error) {
      setErrorText(await explain(error))
    }
    setBusy(null)
  }

  return {busy, errorText, setErrorText, openId, setOpenId, run}
}

export type IntegrationActions = ReturnType<typeof useIntegrationActions>
