import {useState} from 'react'

export type IntegrationId = 'googleCalendar' | 'telegramBot'
type Action = 'connect' | 'sync' | 'disconnect'

/** What the integrations share: one action at a time, and one text for what went wrong. */
export function useIntegrationActions() {
  const [busy, setBusy] = useState<Action | null>(null)
  const [errorText, setErrorText] = useState<string | null>(null)
  const [openId, setOpenId] = useState<IntegrationId | null>(null)

  /** `explain` gives the text for a failure. */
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
