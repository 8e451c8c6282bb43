import {Editor, type Extensions} from '@tiptap/core'
import rubik from '../../../assets/fonts/Rubik-Page.woff2'
import {Collaboration} from '@tiptap/extension-collaboration'
import {CollaborationCaret} from '@tiptap/extension-collaboration-caret'
import {Dropcursor, Placeholder, UndoRedo} from '@tiptap/extensions'
import type {Node} from '@tiptap/pm/model'
import type {NoteContent} from '@/data/types'
import {systemClock} from '@/platform/clock'
import {whenIdle} from '@/platform/idle'
import type {NoteEditorCommand, NoteEditorCommands} from '../kit/messages'
import {decodeText, type EditorSetup, mapTexts} from '../kit/setup'
import './audioPlayers'
import {post, receive} from './channel'
import {createCollaborationStorage} from './collaborationBridge'
import {openCollaborationSocket} from './collaborationSocket'
import {runCommand} from './commands'
import {readNote} from './readNote'
import {readState} from './editorState'
import {canOpen, noteExtensions, noteSchema} from './extensions'
import './imagePicker'
import {FollowLine} from './followLine'
import {allowScripts} from './injections'
import {watchCursor} from './insertBlocks'
import {keepPeerNamesInSight} from './peerNames'
import {setEditable} from './setEditable'
import {createSharedNote, type SharedNote} from './sharedNote'
import {UndoInSteps} from './undoInSteps'
import {wrapUnknownBlocks} from './unknownBlocks'

declare global {
  interface Window {
    __tandeoEditor: EditorSetup
  }
}

/** The app is told of a burst of changes once. */
const REPORT_MS = 100
/** Up to this size a note goes to the app with each report, so that its last words outlive this page. */
const SHORT = 20_000

const {bridges, isEditable, nonce, configuration} = window.__tandeoEditor
const texts = mapTexts(configuration, decodeText)
const config = texts.tandeoCollaboration
const root = document.querySelector('#root')!
const start = JSON.parse(config.initialContent) as NoteContent

let editor: Editor
let shared: SharedNote | undefined

const optional: Record<string, () => Extensions[number]> = {
  undoRedo: () => UndoRedo,
  placeholder: () => Placeholder.configure(texts.placeholder),
  dropCursor: () => Dropcursor,
}

function createEditor(canEdit: boolean, more: Extensions, content?: NoteContent) {
  const created = new Editor({
    element: root,
    editable: canEdit,
    content,
    editorProps: {attributes: {'aria-label': texts.core.label}},
    extensions: [
      ...noteExtensions({
        callSummaryLabel: texts.callSummary.label,
        emptyItemLabel: texts.taskList.emptyItem,
      }),
      ...bridges.flatMap(name => optional[name]?.() ?? []),
      ...more,
    ],
    // Nobody asks what was deleted, and it would be looked up after every letter.
    enableCoreExtensions: {delete: false},
    // A shared note with something that this page doesn't know stays whole: the page only shows it.
    enableContentCheck: more.length > 0,
    onContentError: ({disableCollaboration}) => {
      disableCollaboration()
      created.setEditable(false, false)
    },
  })
  // What the editor adds by itself is there before anything is reported or typed.
  if (canEdit && more.length === 0)
    created.view.dispatch(created.state.tr.setMeta('addToHistory', false))
  created.on('transaction', ({transaction}) => planReport(transaction.docChanged))
  created.on('focus', () => planReport(false))
  watchCursor(created)
  created.on('blur', () => planReport(false))
  return created
}

// What the app is told

let reportTimer: ReturnType<typeof setTimeout> | undefined
let hasChanged = false
/** The last document that went along whole. */
let told: Node | undefined

function tellChange(longest = SHORT) {
  const {doc} = editor.state
  if (doc === told) return
  const isWhole = !shared && doc.content.size < longest
  if (isWhole) told = doc
  post('content-update', isWhole ? readNote(doc) : null)
  window.onbeforeunload ??= tellLastWords
}

/** The browser waits for this before it loads another page, so that they get out of it. */
function tellLastWords() {
  if (shared) shared.keepUnsent()
  else tellChange(Infinity)
}

/** As the app knows it. */
let toldEditable = false

function report() {
  reportTimer = undefined
  toldEditable = editor.isEditable
  post('stateUpdate', readState(editor))
  if (hasChanged) tellChange()
  hasChanged = false
}

function planReport(isChange: boolean) {
  // The first change at once: whoever closes the note right after it must know that there is something to read.
  if (isChange && reportTimer === undefined) tellChange()
  else hasChanged ||= isChange
  // Between two frames, or the letter that was just typed would wait for it.
  reportTimer ??= setTimeout(() => void whenIdle(REPORT_MS / 2).then(report), REPORT_MS / 2)
}

/** The browser says nothing when it changes. */
function tellEditable() {
  if (editor.isEditable !== toldEditable) planReport(false)
}

// A note that several write in

const collaboration = createCollaborationStorage()

const mayWrite = () =>
  Boolean(shared?.canEdit()) && (collaboration.session?.canEdit ?? config.canEdit)

/** Until the shared document is there, the note is shown as the app has it, and nothing can be typed. */
function settleEditable() {
  setEditable(editor, collaboration.meta !== null && mayWrite())
  tellEditable()
}

function showSharedDocument(note: SharedNote) {
  const scrolled = editor.view.dom.scrollTop
  editor.destroy()
  editor = createEditor(mayWrite(), [
    Collaboration.configure({document: note.document}),
    UndoInSteps,
    FollowLine,
    CollaborationCaret.configure({provider: note, user: config.user}),
  ])
  editor.view.dom.classList.add('tandeo-collaborating')
  editor.view.dom.scrollTop = scrolled
  keepPeerNamesInSight(editor)
  collaboration.meta = note.meta
  if (collaboration.pendingTitle !== null) note.meta.set('title', collaboration.pendingTitle)
  for (const command of early.splice(0)) answer(command)
  planReport(true)
}

function startSharing() {
  const note = createSharedNote({
    noteId: config.noteId,
    unsentEdits: config.unsentEdits,
    seed: {title: config.initialTitle, content: start},
    clock: systemClock,
    openSocket: events => openCollaborationSocket(config.wsUrl, config, events),
    onReady: () => (collaboration.meta ? settleEditable() : showSharedDocument(note)),
    onStatus(status) {
      post('tandeo-collaboration-status', status)
      if (status === 'connected') tellPresence()
    },
    onTitle: title => post('tandeo-collaboration-title', title),
    onUnsent(update) {
      const copy = {title: note.title(), ...readNote(editor.state.doc)}
      post('unsent-edits', update === null ? null : {update, copy})
    },
    onEditsRefused: () => post('edits-refused'),
  })
  let present = ''
  function tellPresence() {
    const userIds = note.userIds()
    present = userIds.join()
    post('tandeo-collaboration-presence', {
      noteId: config.noteId,
      authSessionVersion: collaboration.session?.authSessionVersion ?? config.authSessionVersion,
      userIds,
    })
  }
  note.awareness.on('change', () => {
    // Each letter moves a cursor, which brings nobody and takes nobody away.
    if (note.userIds().join() !== present) tellPresence()
  })
  collaboration.onSessionChange = session => note.setSession(session)
  window.addEventListener('pagehide', () => note.leave())
  shared = note
  note.start()
}

// What the app asks

/** Commands that change a shared document before it is there. */
const early: NoteEditorCommand[] = []
const atAnyTime = new Set<keyof NoteEditorCommands>([
  'inject-css',
  'inject-script',
  'tandeo-collaboration-set-session',
  'tandeo-collaboration-set-title',
])

function answer(command: NoteEditorCommand) {
  if (command.type === 'read') return read(command.payload)
  if (command.type === 'take-content') return takeContent(command.payload)
  if (shared && !collaboration.meta && !atAnyTime.has(command.type)) return void early.push(command)
  runCommand(editor, collaboration, command)
  if (shared) settleEditable()
  else tellEditable()
}

function takeContent({requestId, known, content}: NoteEditorCommands['take-content']) {
  const isKnown = JSON.stringify(readNote(editor.state.doc).content) === JSON.stringify(known)
  if (isKnown)
    runCommand(editor, collaboration, {type: 'set-content', payload: {content, isUndoable: false}})
  post('document-read', {requestId, value: isKnown ? readNote(editor.state.doc) : null})
}

function read({requestId, what}: NoteEditorCommands['read']) {
  // Who asks for it in parts may be about to close the page.
  if (what !== 'note') shared?.keepUnsent()
  const read = {
    json: () => readNote(editor.state.doc).content,
    text: () => readNote(editor.state.doc).text,
    html: () => editor.getHTML(),
    note: () => readNote(editor.state.doc),
  }
  post('document-read', {requestId, value: read[what]()})
}

/** The app's own face, which the page can't reach there. */
const face = new FontFace('Rubik', `url(${rubik})`, {weight: '400 900'})
document.fonts.add(face)

// What would lead away from the page

function onLinkPress(event: Event) {
  const link = (event.target as Element).closest?.('a')
  if (!link) return
  event.preventDefault()
  const address = link.getAttribute('href') ?? ''
  if (canOpen(address)) post('link-press', address)
}

for (const type of ['click', 'auxclick']) root.addEventListener(type, onLinkPress, true)
for (const type of ['dragover', 'drop'])
  window.addEventListener(type, event => {
    const isFile = (event as DragEvent).dataTransfer?.types.includes('Files')
    if (isFile || !editor.isEditable) event.preventDefault()
  })
// The editor keeps this key to itself otherwise.
window.addEventListener(
  'keydown',
  ({key, isComposing}) => {
    if (key === 'Escape' && !isComposing) post('escape-press')
  },
  true,
)

try {
  allowScripts(nonce)
  const content = wrapUnknownBlocks(noteSchema, start)
  editor = createEditor(isEditable && !config.collaborationEnabled, [], content)
  receive(answer)
  post('editor-ready', readNote(editor.state.doc))
  post('stateUpdate', readState(editor))
  if (config.collaborationEnabled) startSharing()
} catch (error) {
  console.error(error)
  post('tandeo-editor-error')
}
