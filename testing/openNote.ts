/** Simulates a personal note that is open in the editor, without the editor page. */
import type {DataStore} from '@/data/createDataStore'
import {findRecord} from '@/data/context'
import {textToContent} from '@/data/model/noteContent'
import type {Note, NoteContent} from '@/data/types'
import {getInitialContent} from '@/note-editor/content'
import type {EditorHandle} from '@/note-editor/kit/types'
import {createNoteAutosaver, type NoteChange} from '@/note-editor/sheet/noteAutosaver'
import type {Clock} from '@/platform/types'

/** The page reports its text after the user pauses for this long. */
const REPORT_MS = 220

const textOf = ({content}: NoteContent) =>
  content.map(node => node.content?.map(({text}) => text).join('') ?? '').join('\n')

interface OpenNoteOptions {
  noteId: string
  store: DataStore
  clock: Clock
  updateNote?: (change: NoteChange) => Promise<Note>
}

export function openNote({noteId, store, clock, updateNote}: OpenNoteOptions) {
  const getStored = () => findRecord(store.get(), 'note', noteId)
  let content = getInitialContent(getStored()!)
  /** The page responds in order, and the app handles each response before the next arrives. */
  let lastResponse: Promise<unknown> = Promise.resolve()
  function respond<Answer>(run: () => Answer): Promise<Answer> {
    const answer = lastResponse.then(run)
    lastResponse = answer.then(() => new Promise(resolve => setImmediate(resolve)))
    return answer
  }
  const editor = {
    hasUnreadChanges: () => false,
    readNote: () => respond(() => ({content, text: textOf(content)})),
    replaceContentIfUnchanged: (known: NoteContent, next: NoteContent) =>
      respond(() => {
        if (JSON.stringify(known) !== JSON.stringify(content)) return null
        content = next
        return {content, text: textOf(content)}
      }),
  } as unknown as EditorHandle
  const autosaver = createNoteAutosaver(getStored()!, {
    clock,
    editor,
    canEdit: () => true,
    isShared: () => false,
    getStored,
    updateNote: updateNote ?? (change => store.get().updateNote(change)),
    onNoteUpdated: () => {},
    onForbidden: () => {},
    persistUnsaved: () => {},
  })
  const report = () => autosaver.handlePageReport(content, textOf(content))
  report()
  let stored = getStored()
  const unsubscribe = store.subscribe(() => {
    if (stored === getStored()) return
    stored = getStored()
    autosaver.checkForRemoteChange()
  })
  let reportTimer: unknown
  return {
    getText: () => textOf(content),
    getTitle: () => autosaver.get().title,
    rename: (title: string) => autosaver.rename(title),
    type(text: string) {
      content = textToContent(text)
      clock.clearTimeout(reportTimer)
      reportTimer = clock.setTimeout(report, REPORT_MS)
    },
    close() {
      clock.clearTimeout(reportTimer)
      unsubscribe()
      autosaver.end()
    },
  }
}
