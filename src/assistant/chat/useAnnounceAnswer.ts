import {useEffect, useRef} from 'react'
import type {AiChatMessage} from '@/data/model/aiTypes'
import {announce} from '@/platform/announce'
import {parseRichText} from './richText'

const toPlainText = (content: string) =>
  parseRichText(content)
    .map(({spans}) => spans.map(({text}) => text).join(''))
    .join('\n')

/** Makes screen readers announce a complete answer, because their focus is still in the input. */
export function useAnnounceAnswer(
  newest: AiChatMessage | undefined,
  isBusy: boolean,
  sessionId: string | null,
) {
  const last = useRef({isBusy, sessionId})
  useEffect(() => {
    const {current} = last
    last.current = {isBusy, sessionId}
    // A new conversation gets its session ID with the first message.
    const isSame = current.sessionId === null || current.sessionId === sessionId
    if (current.isBusy && !isBusy && isSame && newest && newest.role !== 'user')
      announce(toPlainText(newest.content))
  }, [newest, isBusy, sessionId])
}
