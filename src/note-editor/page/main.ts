import {Editor, type Extensions} from '@tiptap/core'
import rubik from '../../../assets/fonts/Rubik-Page.woff2'
import {Collaboration} from '@tiptap/extension-collaboration'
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
import {readEditorState} from './editorState'
import {canOpenUrl, noteExtensions, noteSchema} from './extensions'
import './imagePicker'
import {PreserveCursor} from './preserveCursor'
import {setScriptNonce} from './injections'
import {trackEditorActivity} from './insertBlocks'
import {keepPeerNamesVisible, PeerCaret} from './peerNames'
import {setEditableKeepingFocus} from './setEditableKeepingFocus'
import {createSharedNote, type SharedNote} from './sharedNote'
import {UndoGrouping} from './undoGrouping'
import {wrapUnknownBlocks} from './unknownBlocks'

declare global {
  interface Window {
    __tandeoEditor: EditorSetup
  }
}

/** Changes are reported to the app at most once in this time. */
const REPORT_MS = 100
/**
 * Documents up to this size are sent to the app with each change, so that the last edits survive if the editor page is
 * terminated.
 */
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
    // The `delete` event is unused, and computing it would slow down every keystroke.
    enableCoreExtensions: {delete: false},
    // A shared note with content that this editor page doesn't know becomes read-only, so that nothing is lost.
    enableContentCheck: more.length > 0,
    onContentError: ({disableCollaboration}) => {
      disableCollaboration()
      created.setEditable(false, false)
    },
  })
  // An empty transaction makes the editor add its trailing paragraph now, not with the user's first input.
  if (canEdit && more.length === 0)
    created.view.dispatch(created.state.tr.setMeta('addToHistory', false))
  created.on('transaction', ({transaction}) => scheduleReport(transaction.docChanged))
  created.on('focus', () => scheduleReport(false))
  trackEditorActivity(created)
  created.on('blur', () => scheduleReport(false))
  return created
}

// Reports to the app

let reportTimer: ReturnType<typeof setTimeout> | undefined
let hasChanged = false
/** The last document that was sent to the app in full. */
let lastReportedDocument: Node | undefined

function reportContent(maxSize = MAX_INLINE_SIZE) {
  const {doc} = editor.state
  if (doc === lastReportedDocument) return
  const isIncluded = !shared && doc.content.size < maxSize
  if (isIncluded) lastReportedDocument = doc
  postToApp('content-update', isIncluded ? serializeNote(doc) : null)
  window.onbeforeunload ??= flushBeforeUnload
}

/** The browser runs this before it unloads the editor page, so the last edits still reach the app. */
function flushBeforeUnload() {
  if (shared) shared.saveUnsentEdits()
  else reportContent(Infinity)
}

let lastReportedEditable = false

function report() {
  reportTimer = undefined
  lastReportedEditable = editor.isEditable
  postToApp('stateUpdate', readEditorState(editor))
  if (hasChanged) reportContent()
  hasChanged = false
}

function scheduleReport(isChange: boolean) {
  // Report the first change immediately, so that the app knows of it if the note is closed right after.
  if (isChange && reportTimer === undefined) reportContent()
  else hasChanged ||= isChange
  // Report when the browser is idle, so that rendering the typed letter isn't delayed.
  reportTimer ??= setTimeout(() => void whenIdle(REPORT_MS / 2).then(report), REPORT_MS / 2)
}

/** The editor emits no event when `isEditable` changes. */
function reportEditableChange() {
  if (editor.isEditable !== lastReportedEditable) scheduleReport(false)
}

// Collaboration

const collaboration = createCollaborationStorage()

const mayWrite = () =>
  Boolean(shared?.canEdit()) && (collaboration.session?.canEdit ?? config.canEdit)

/** Until the editor page has joined the shared document, the note is shown as the app has it and is read-only. */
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
    PeerCaret.configure({provider: note, user: config.user}),
  ])
  editor.view.dom.classList.add('tandeo-collaborating')
  editor.view.dom.scrollTop = scrolled
  keepPeerNamesVisible(editor)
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
      if (status === 'connected') reportPresence()
    },
    onTitle: title => postToApp('tandeo-collaboration-title', title),
    isSmall: () => editor.state.doc.content.size < MAX_INLINE_SIZE,
    onUnsent(update) {
      const copy = {title: note.title(), ...serializeNote(editor.state.doc)}
      postToApp('unsent-edits', update === null ? null : {update, copy})
    },
    onEditsRefused: () => postToApp('edits-refused'),
  })
  let lastReportedUsers = ''
  function reportPresence() {
    const userIds = note.userIds()
    lastReportedUsers = userIds.join()
    postToApp('tandeo-collaboration-presence', {
      noteId: config.noteId,
      authSessionVersion: collaboration.session?.authSessionVersion ?? config.authSessionVersion,
      userIds,
    })
  }
  note.awareness.on('change', () => {
    // Every keystroke moves a cursor and triggers this event. Only users who join or leave are reported.
    if (note.userIds().join() !== lastReportedUsers) reportPresence()
  })
  collaboration.onSessionChange = session => note.setSession(session)
  window.addEventListener('pagehide', () => note.leave())
  shared = note
  note.start()
}

// Commands from the app

/** Commands for a shared document that the editor page hasn't joined yet. */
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

function read({requestId, format, savesEdits}: NoteEditorCommands['read']) {
  if (savesEdits) shared?.saveUnsentEdits()
  const value = format === 'html' ? editor.getHTML() : serializeNote(editor.state.doc)
  postToApp('document-read', {requestId, value})
}

/** The app's font is bundled, because the editor page can't load files of the app. */
const font = new FontFace('Rubik', `url(${rubik})`, {weight: '400 900'})
document.fonts.add(font)

// Links and dropped files, which would navigate away from the editor page

function onLinkPress(event: Event) {
  const link = (event.target as Element).closest?.('a')
  if (!link) return
  event.preventDefault()
  const address = link.getAttribute('href') ?? ''
  if (canOpenUrl(address)) postToApp('link-press', address)
}

for (const type of ['click', 'auxclick']) root.addEventListener(type, onLinkPress, true)
for (const type of ['dragover', 'drop'])
  window.addEventListener(type, event => {
    const isFile = (event as DragEvent).dataTransfer?.types.includes('Files')
    if (isFile || !editor.isEditable) event.preventDefault()
  })
// Listen in the capture phase, because the editor stops the propagation of this event.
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
  postToApp('stateUpdate', readEditorState(editor))
  if (config.collaborationEnabled) startCollaboration()
} catch (error) {
  console.error(error)
  postToApp('tandeo-editor-error')
}
