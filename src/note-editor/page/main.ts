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
import {decodeText, type EditorSetup, mapStringsDeep} from '../kit/setup'
import './audioPlayers'
import {postToApp, onAppCommand} from './channel'
import {createCollaborationStorage} from './collaborationBridge'
import {openCollaborationSocket} from './collaborationSocket'
import {runCommand} from './commands'
import {serializeNote} from './serializeNote'
import {readState} from './editorState'
import {canOpen, noteExtensions, noteSchema} from './extensions'
import './imagePicker'
import {PreserveCursor} from './preserveCursor'
import {setScriptNonce} from './injections'
import {trackEditorActivity} from './insertBlocks'
import {keepPeerNamesInSight} from './peerNames'
import {setEditableKeepingFocus} from './setEditableKeepingFocus'
import {createSharedNote, type SharedNote} from './sharedNote'
import {UndoGrouping} from './undoGrouping'
import {wrapUnknownBlocks} from './unknownBlocks'

declare global {
  interface Window {
    __tandeoEditor: EditorSetup
  }
}

/** The app is told of a burst of changes once. */
const REPORT_MS = 100
/** Up to this size a note goes to the app with each report, so that its last words outlive this page. */
const MAX_INLINE_SIZE = 20_000

const {bridges, isEditable, nonce, configuration} = window.__tandeoEditor
const texts = mapStringsDeep(configuration, decodeText)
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
  created.on('transaction', ({transaction}) => scheduleReport(transaction.docChanged))
  created.on('focus', () => scheduleReport(false))
  trackEditorActivity(created)
  created.on('blur', () => scheduleReport(false))
  return created
}

// What the app is told

let reportTimer: ReturnType<typeof setTimeout> | undefined
let hasChanged = false
/** The last document that went along whole. */
let lastReportedDocument: Node | undefined

function reportContent(longest = MAX_INLINE_SIZE) {
  const {doc} = editor.state
  if (doc === lastReportedDocument) return
  const isWhole = !shared && doc.content.size < longest
  if (isWhole) lastReportedDocument = doc
  postToApp('content-update', isWhole ? serializeNote(doc) : null)
  window.onbeforeunload ??= flushBeforeUnload
}

/** The browser waits for this before it loads another page, so that they get out of it. */
function flushBeforeUnload() {
  if (shared) shared.saveUnsentEdits()
  else reportContent(Infinity)
}

/** As the app knows it. */
let lastReportedEditable = false

function report() {
  reportTimer = undefined
  lastReportedEditable = editor.isEditable
  postToApp('stateUpdate', readState(editor))
  if (hasChanged) reportContent()
  hasChanged = false
}

function scheduleReport(isChange: boolean) {
  // The first change at once: whoever closes the note right after it must know that there is something to read.
  if (isChange && reportTimer === undefined) reportContent()
  else hasChanged ||= isChange
  // Between two frames, or the letter that was just typed would wait for it.
  reportTimer ??= setTimeout(() => void whenIdle(REPORT_MS / 2).then(report), REPORT_MS / 2)
}

/** The browser says nothing when it changes. */
function reportEditableChange() {
  if (editor.isEditable !== lastReportedEditable) scheduleReport(false)
}

// A note that several write in

const collaboration = createCollaborationStorage()

const mayWrite = () =>
  Boolean(shared?.canEdit()) && (collaboration.session?.canEdit ?? config.canEdit)

/** Until the shared document is there, the note is shown as the app has it, and nothing can be typed. */
function applyEditable() {
  setEditableKeepingFocus(editor, collaboration.meta !== null && mayWrite())
  reportEditableChange()
}

function showSharedDocument(note: SharedNote) {
  const scrolled = editor.view.dom.scrollTop
  editor.destroy()
  editor = createEditor(mayWrite(), [
    Collaboration.configure({document: note.document}),
    UndoGrouping,
    PreserveCursor,
    CollaborationCaret.configure({provider: note, user: config.user}),
  ])
  editor.view.dom.classList.add('tandeo-collaborating')
  editor.view.dom.scrollTop = scrolled
  keepPeerNamesInSight(editor)
  collaboration.meta = note.meta
  if (collaboration.pendingTitle !== null) note.meta.set('title', collaboration.pendingTitle)
  for (const command of queuedCommands.splice(0)) handleCommand(command)
  scheduleReport(true)
}

function startCollaboration() {
  const note = createSharedNote({
    noteId: config.noteId,
    unsentEdits: config.unsentEdits,
    seed: {title: config.initialTitle, content: start},
    clock: systemClock,
    openSocket: events => openCollaborationSocket(config.wsUrl, config, events),
    onReady: () => (collaboration.meta ? applyEditable() : showSharedDocument(note)),
    onStatus(status) {
      postToApp('tandeo-collaboration-status', status)
      if (status === 'connected') tellPresence()
    },
    onTitle: title => postToApp('tandeo-collaboration-title', title),
    onUnsent(update) {
      const copy = {title: note.title(), ...serializeNote(editor.state.doc)}
      postToApp('unsent-edits', update === null ? null : {update, copy})
    },
    onEditsRefused: () => postToApp('edits-refused'),
  })
  let present = ''
  function tellPresence() {
    const userIds = note.userIds()
    present = userIds.join()
    postToApp('tandeo-collaboration-presence', {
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
const queuedCommands: NoteEditorCommand[] = []
const commandsBeforeJoin = new Set<keyof NoteEditorCommands>([
  'inject-css',
  'inject-script',
  'tandeo-collaboration-set-session',
  'tandeo-collaboration-set-title',
])

function handleCommand(command: NoteEditorCommand) {
  if (command.type === 'read') return read(command.payload)
  if (command.type === 'replace-content-if-unchanged')
    return replaceContentIfUnchanged(command.payload)
  if (shared && !collaboration.meta && !commandsBeforeJoin.has(command.type))
    return void queuedCommands.push(command)
  runCommand(editor, collaboration, command)
  if (shared) applyEditable()
  else reportEditableChange()
}

function replaceContentIfUnchanged({
  requestId,
  known,
  content,
}: NoteEditorCommands['replace-content-if-unchanged']) {
  const isKnown = JSON.stringify(serializeNote(editor.state.doc).content) === JSON.stringify(known)
  if (isKnown)
    runCommand(editor, collaboration, {type: 'set-content', payload: {content, isUndoable: false}})
  postToApp('document-read', {requestId, value: isKnown ? serializeNote(editor.state.doc) : null})
}

function read({requestId, what}: NoteEditorCommands['read']) {
  // Who asks for it in parts may be about to close the page.
  if (what !== 'note') shared?.saveUnsentEdits()
  const read = {
    json: () => serializeNote(editor.state.doc).content,
    text: () => serializeNote(editor.state.doc).text,
    html: () => editor.getHTML(),
    note: () => serializeNote(editor.state.doc),
  }
  postToApp('document-read', {requestId, value: read[what]()})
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
  if (canOpen(address)) postToApp('link-press', address)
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
    if (key === 'Escape' && !isComposing) postToApp('escape-press')
  },
  true,
)

try {
  setScriptNonce(nonce)
  const content = wrapUnknownBlocks(noteSchema, start)
  editor = createEditor(isEditable && !config.collaborationEnabled, [], content)
  onAppCommand(handleCommand)
  postToApp('editor-ready', serializeNote(editor.state.doc))
  postToApp('stateUpdate', readState(editor))
  if (config.collaborationEnabled) startCollaboration()
} catch (error) {
  console.error(error)
  postToApp('tandeo-editor-error')
}
