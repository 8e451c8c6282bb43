import type {DraftKind} from '../capture/drafts'
import type {SmartCaptureDraftContext} from '../capture/types'
import type {RealtimeSessionUpdate} from '../realtime/messages'
import {buildSmartCaptureSessionUpdate} from '../realtime/sessionUpdates'

/** What the user can create here and then find: a kind joins when its screens stand. */
export const CREATABLE_KINDS: readonly DraftKind[] = ['task', 'event']

/** Only its own kind's tools create and change a draft; a question is about none. */
const isOffered = (toolName: string) => {
  const kind = /Task|Event|Note/.exec(toolName)?.[0].toLowerCase()
  return kind === undefined || CREATABLE_KINDS.some(creatable => creatable === kind)
}

/** Sets the model up for what can be created. */
export function buildSessionUpdate(
  language: string,
  draftContext: SmartCaptureDraftContext,
  improveWithAi: boolean,
): RealtimeSessionUpdate {
  const {session, ...update} = buildSmartCaptureSessionUpdate(language, draftContext, improveWithAi)
  return {
    ...update,
    session: {...session, tools: session.tools.filter(({name}) => isOffered(name))},
  }
}
