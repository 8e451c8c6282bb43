import {createStore} from '@/platform/createStore'
import type {WebViewHandle} from '@/platform/types'
import type {EditorState, NoteEditorCommands, NoteEditorMessages, PageContent} from './messages'
import type {EditorHandle} from './types'

/** The state while no editor page is running. */
export const emptyEditorState: EditorState = {
  isReady: false,
  isFocused: false,
  isEditable: false,
  isEmpty: true,
  selection: {from: 0, to: 0},
  canUndo: false,
  canRedo: false,
  isBulletListActive: false,
  isOrderedListActive: false,
  isTaskListActive: false,
  isBlockquoteActive: false,
  isBoldActive: false,
  isItalicActive: false,
  isStrikeActive: false,
  isUnderlineActive: false,
  isCodeActive: false,
  isLinkActive: false,
}

interface PendingRequest {
  resolve: (value: unknown) => void
  reject: (error: Error) => void
}

/** Creates the app's interface to the editor page. Commands sent before the page runs are queued. */
export function createEditorHandle() {
  const state = createStore(emptyEditorState)
  const pendingRequests = new Map<number, PendingRequest>()
  let lastRequestId = 0
  /** ID of the last request that was sent before the document last changed. */
  let lastRequestBeforeChange = 0
  let lastAnswered = 0
  let isChanged = false
  let queuedCommands: string[] = []
  let post: WebViewHandle['send'] | undefined

  function send<Type extends keyof NoteEditorCommands>(
    type: Type,
    ...[payload]: NoteEditorCommands[Type] extends undefined ? [] : [NoteEditorCommands[Type]]
  ) {
    const text = JSON.stringify({type, payload})
    if (post) post(text, type === 'focus')
    else queuedCommands.push(text)
  }

  const request = (sendRequest: (requestId: number) => void) =>
    new Promise<unknown>((resolve, reject) => {
      lastRequestId += 1
      pendingRequests.set(lastRequestId, {resolve, reject})
      sendRequest(lastRequestId)
    })
  const read = (savesEdits: boolean) =>
    request(requestId =>
      send('read', {requestId, format: 'note', savesEdits}),
    ) as Promise<PageContent>

  const handle: EditorHandle = {
    readNote: () => read(true),
    hasUnreadChanges: () => isChanged && lastAnswered <= lastRequestBeforeChange,
    getState: state.get,
    subscribe: state.subscribe,
    setContent: content => send('set-content', {content, isUndoable: true}),
    replaceContentIfUnchanged: (known, content) =>
      request(requestId =>
        send('replace-content-if-unchanged', {requestId, known, content}),
      ) as ReturnType<EditorHandle['replaceContentIfUnchanged']>,
    setEditable: isEditable => send('set-editable', isEditable),
    focus: () => send('focus'),
    setAppFieldFocused: isFocused => send('set-app-field-focused', isFocused),
    whenEditable: () =>
      new Promise(resolve => {
        if (state.get().isEditable) return resolve()
        const stop = state.subscribe(() => {
          if (!state.get().isEditable) return
          stop()
          resolve()
        })
      }),
    // The editor page runs commands in order and saves a shared note's unsent edits before it answers a read, so the
    // image is saved once this read resolves.
    async setImage(url) {
      send('insert-image', url)
      await read(true)
    },
    async insertAudioBlock(attributes) {
      send('tandeo-insert-audio-block', attributes)
      await read(true)
    },
    toggleHeading: level => send('toggle-heading', level),
    toggleBold: () => send('toggle-mark', 'bold'),
    toggleItalic: () => send('toggle-mark', 'italic'),
    toggleStrike: () => send('toggle-mark', 'strike'),
    toggleCode: () => send('toggle-mark', 'code'),
    toggleBulletList: () => send('toggle-block', 'bulletList'),
    toggleOrderedList: () => send('toggle-block', 'orderedList'),
    toggleTaskList: () => send('toggle-block', 'taskList'),
    toggleBlockquote: () => send('toggle-block', 'blockquote'),
    setLink: url => send('set-link', url),
    undo: () => send('tandeo-collaboration-undo'),
    redo: () => send('tandeo-collaboration-redo'),
    injectCSS: (css, tag) => send('inject-css', {css, tag}),
    injectJS: script => send('inject-script', script),
    setCollaborationSession: session => send('tandeo-collaboration-set-session', session),
    setCollaborationTitle: title => send('tandeo-collaboration-set-title', title),
  }

  return {
    handle,
    /** Unlike the handle's `readNote`, this doesn't save unsent edits first, which would slow down typing. */
    readWhileTyping: () => read(false),
    /** Called when the editor page runs. Sends the queued commands, and all later ones, with `next`. */
    connect(next: WebViewHandle['send']) {
      post = next
      for (const text of queuedCommands.splice(0)) post(text)
    },
    /** Called when the editor page is unloaded. Rejects all pending requests. */
    disconnect() {
      post = undefined
      queuedCommands = []
      state.set(emptyEditorState)
      isChanged = false
      for (const {reject} of pendingRequests.values()) reject(new Error('The editor has gone'))
      pendingRequests.clear()
    },
    setState: state.set,
    /** Called when the editor page reports a change of its document. */
    markChanged() {
      isChanged = true
      lastRequestBeforeChange = lastRequestId
    },
    resolveRead({requestId, value}: NoteEditorMessages['document-read']) {
      pendingRequests.get(requestId)?.resolve(value)
      lastAnswered = Math.max(lastAnswered, requestId)
      pendingRequests.delete(requestId)
    },
  }
}

export type ConnectedEditor = ReturnType<typeof createEditorHandle>
