import {useEffect, useRef} from 'react'
import type {AiChatMessage} from '@/data/model/aiTypes'
import {announce} from '@/platform/announce'
import {parseRichText} from './richText'

const spoken = (content: string) =>
  parseRichText(content)
    .map(({spans}) => spans.map(({text}) => text).join(''))
    .join('\n')

/** Reads an answer out once it is whole: whoever has asked without seeing it still stands in the field. */
export function useAnnounceAnswer(
  newest: AiChatMessage | undefined,
  isBusy: boolean,
  sessionId: string | null,
) {
  const last = useRef({isBusy, sessionId})
  useEffect(() => {
    const {current} = last
    last.current = {isBusy, sessionId}
    // A new conversation gets its id with the first question.
    const isSame = current.sessionId === null || current.sessionId === sessionId
    if (current.isBusy && !isBusy && isSame && newest && newest.role !== 'user')
      announce(spoken(newest.content))
  }, [newest, isBusy, sessionId])
}
