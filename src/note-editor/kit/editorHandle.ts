import type {NoteContent} from '@/data/types'
import {createStore} from '@/platform/createStore'
import type {WebViewHandle} from '@/platform/types'
import type {EditorState, NoteCopy, NoteEditorCommands, NoteEditorMessages} from './messages'
import type {EditorHandle} from './types'

/** What is known of an editor that isn't there. */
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

interface Reading {
  resolve: (value: unknown) => void
  reject: (error: Error) => void
}

/** The editor as the app holds it, whichever page shows it. What it is told before that page runs waits. */
export function createEditorHandle() {
  const state = createStore(emptyEditorState)
  const readings = new Map<number, Reading>()
  let count = 0
  /** The last question that was asked before the last change. */
  let lastBeforeChange = 0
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

  const ask = (question: (requestId: number) => void) =>
    new Promise<unknown>((resolve, reject) => {
      count += 1
      readings.set(count, {resolve, reject})
      question(count)
    })
  const read = (what: 'json' | 'text' | 'note') => ask(requestId => send('read', {requestId, what}))

  const handle: EditorHandle = {
    getJSON: () => read('json') as Promise<NoteContent>,
    getText: () => read('text') as Promise<string>,
    hasUnreadChanges: () => isChanged && lastAnswered <= lastBeforeChange,
    getState: state.get,
    subscribe: state.subscribe,
    setContent: content => send('set-content', {content, isUndoable: true}),
    replaceContentIfUnchanged: (known, content) =>
      ask(requestId =>
        send('replace-content-if-unchanged', {requestId, known, content}),
      ) as ReturnType<EditorHandle['replaceContentIfUnchanged']>,
    setSelection: selection => send('set-selection', selection),
    setEditable: isEditable => send('set-editable', isEditable),
    focus: () => send('focus'),
    setAppFieldFocused: isElsewhere => send('set-app-field-focused', isElsewhere),
    blur: () => send('blur'),
    whenEditable: () =>
      new Promise(resolve => {
        if (state.get().isEditable) return resolve()
        const stop = state.subscribe(() => {
          if (!state.get().isEditable) return
          stop()
          resolve()
        })
      }),
    // The page answers in order, and keeps a shared note before it is read.
    async setImage(url) {
      send('insert-image', url)
      await read('json')
    },
    async insertAudioBlock(attributes) {
      send('tandeo-insert-audio-block', attributes)
      await read('json')
    },
    toggleHeading: level => send('toggle-heading', level),
    toggleBold: () => send('toggle-mark', 'bold'),
    toggleItalic: () => send('toggle-mark', 'italic'),
    toggleStrike: () => send('toggle-mark', 'strike'),
    toggleUnderline: () => send('toggle-mark', 'underline'),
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
    /** What stands in the page, for whoever follows the typing. */
    readNote: () => read('note') as Promise<Pick<NoteCopy, 'content' | 'text'>>,
    /** The page runs: from now on `next` brings it what it is told. */
    connect(next: WebViewHandle['send']) {
      post = next
      for (const text of queuedCommands.splice(0)) post(text)
    },
    /** The page has gone, and whoever waits for it learns so. */
    disconnect() {
      post = undefined
      queuedCommands = []
      state.set(emptyEditorState)
      isChanged = false
      for (const {reject} of readings.values()) reject(new Error('The editor has gone'))
      readings.clear()
    },
    setState: state.set,
    /** The page says that its document has changed. */
    markChanged() {
      isChanged = true
      lastBeforeChange = count
    },
    resolveRead({requestId, value}: NoteEditorMessages['document-read']) {
      readings.get(requestId)?.resolve(value)
      lastAnswered = Math.max(lastAnswered, requestId)
      readings.delete(requestId)
    },
  }
}

export type ConnectedEditor = ReturnType<typeof createEditorHandle>
