import {useEffect, useRef, useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {i18n} from '@/i18n/i18n'
import {systemClock} from '@/platform/clock'
import {deviceCrypto} from '@/platform/crypto'
import {links} from '@/platform/links'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {editorCode} from '../page/editorCode'
import type {ConnectedEditor} from './editorHandle'
import {editorHtml} from './editorHtml'
import type {NoteEditorMessage, UnsentEdits} from './messages'
import {createPageHost} from './pageHost'
import {buildEditorSetup, buildPageStyles, updatePage} from './pageSetup'
import type {EditorPage, EditorPageOptions} from './types'
import {unsentEdits} from './unsentEdits'

/** Space below the text, in addition to the keyboard's height. */
const SCROLL_INSET = 48

/** Creates the editor page of a note and handles its messages. */
export function useEditorPage(editor: ConnectedEditor, options: EditorPageOptions): EditorPage {
  const {visible, noteId, isCollaborative, canEdit, keyboardHeight} = options
  const auth = useAuth()
  const {apiUrl, accessToken, authSessionVersion, fingerprint, getRealtimeAccessToken} = auth
  const userId = auth.user?.id ?? ''
  const palette = useColors()
  const scrollInset = SCROLL_INSET + keyboardHeight

  const [host] = useState(() => createPageHost(editor, systemClock))
  const state = useSyncExternalStore(host.subscribe, host.get)
  const {starts, collaborationStatus} = state

  useEffect(
    () => host.setNote({noteId, visible, isCollaborative, authSessionVersion, userId}),
    [host, noteId, visible, isCollaborative, authSessionVersion, userId],
  )
  useEffect(() => {
    if (!visible || starts === 0) return
    updatePage(
      editor.handle,
      {isCollaborative, canEdit},
      {apiUrl, accessToken, authSessionVersion, fingerprint, user: null},
      {palette, scrollInset},
    )
  }, [
    editor,
    visible,
    starts,
    isCollaborative,
    canEdit,
    apiUrl,
    accessToken,
    authSessionVersion,
    fingerprint,
    palette,
    scrollInset,
  ])
  useEffect(() => {
    if (visible && isCollaborative) return unsentEdits.open(noteId)
    return undefined
  }, [visible, isCollaborative, noteId])
  // The service may have refused the connection because the access token has expired. This requests a new one, and the
  // editor page reconnects with it.
  useEffect(() => {
    if (visible && collaborationStatus === 'error') void getRealtimeAccessToken().catch(() => null)
  }, [visible, collaborationStatus, getRealtimeAccessToken])

  const pageEdits = useRef<ReturnType<typeof unsentEdits.startPage>>(undefined)
  /** A failed write is only logged, because the editor page still sends the edits to the service. */
  const persistUnsentEdits = (edits: UnsentEdits | null) =>
    (edits ? pageEdits.current?.keep(edits) : pageEdits.current?.forget())?.catch(
      (error: unknown) => console.warn('Unsent edits could not be kept', error),
    )

  const onMessage = useLatestCallback((message: NoteEditorMessage) => {
    switch (message.type) {
      case 'link-press':
        return void links.openUrl(message.payload).catch(() => {})
      case 'escape-press':
        return options.onEscape()
      case 'unsent-edits':
        return void persistUnsentEdits(message.payload)
      case 'edits-refused':
        return options.onEditsRefused()
      default:
        return options.onMessage(message)
    }
  })
  const onTitle = useLatestCallback(options.onTitle)

  const baseUrl = `${apiUrl.replace(/\/$/, '')}/`
  const prepare = async () => {
    pageEdits.current = unsentEdits.startPage(userId, noteId)
    const unsent = isCollaborative ? await pageEdits.current.begin() : []
    const nonce = deviceCrypto.randomUUID()
    return editorHtml({
      language: i18n.resolvedLanguage,
      code: editorCode,
      setup: buildEditorSetup(options, auth, unsent, nonce),
      styles: buildPageStyles(isCollaborative, {palette, scrollInset}),
      baseUrl,
    })
  }

  return {
    hasFailed: state.hasFailed,
    collaborationStatus,
    onlineUserIds: new Set(
      visible && isCollaborative && !state.hasFailed && collaborationStatus === 'connected'
        ? state.presentUserIds
        : [],
    ),
    content: state.content,
    text: state.text,
    getUnreportedContent: host.getUnreportedContent,
    view: {
      pageKey: `${noteId}:${isCollaborative ? 'shared' : 'personal'}`,
      prepare,
      baseUrl,
      background: palette.background,
      onLoadStart: () => host.start(),
      onMessage: (text, send) => host.receive(text, send, {onTitle, onMessage}),
      onError: () => host.fail(),
      onGone: () => host.end(),
    },
  }
}
