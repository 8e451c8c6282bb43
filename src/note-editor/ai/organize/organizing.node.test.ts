import {findRecord} from '@/data/context'
import {textToContent} from '@/data/model/noteContent'
import type {NoteContent, NoteNode} from '@/data/types'
import {createStoreWorld} from '../../../../testing/dataStore'
import {getInitialContent} from '../../content'
import type {EditorHandle} from '../../kit/types'
import {createNoteAutosaver} from '../../sheet/noteAutosaver'
import {organizeCopy} from './copy'
import {waitForNoteSync} from './waitForNoteSync'
import {organizeNote} from './organizing'

const textOf = ({content}: NoteContent) =>
  content.map(node => node.content?.map(({text}) => text).join('') ?? node.type).join('\n')

const image: NoteNode = {type: 'image', attrs: {src: '/media/1'}}

/** Opens a saved note. `answer` returns the AI's reply. */
async function openNote() {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const {id} = await device.data.createNote({title: 'Boat', text: 'Two sails'})
  await world.clock.advance(15_000)
  const getStored = () => findRecord(device.data, 'note', id)
  let shown = getInitialContent(getStored()!)
  const editor = {
    hasUnreadChanges: () => false,
    readNote: async () => ({content: shown, text: textOf(shown)}),
    setContent: (next: NoteContent) => void (shown = next),
  } as unknown as EditorHandle
  const autosaver = createNoteAutosaver(getStored()!, {
    clock: world.clock,
    editor,
    canEdit: () => true,
    isShared: () => false,
    getStored,
    updateNote: change => device.data.updateNote(change),
    onNoteUpdated: () => {},
    onForbidden: () => {},
    persistUnsaved: () => {},
  })
  const show = (content: NoteContent) => {
    shown = content
    autosaver.handlePageReport(content, textOf(content))
  }
  // The first report only tells the autosaver that the editor page has loaded the note.
  show(shown)
  return {
    world,
    device,
    show,
    getText: () => textOf(shown),
    getStored,
    organize: (answer: () => unknown) =>
      organizeNote({
        autosaver,
        apiFetch: async () => answer(),
        canEdit: () => true,
        rename: title => autosaver.rename(title),
        waitForSync: () => waitForNoteSync(device.store, id, world.clock),
      }),
  }
}

const organized = {title: 'The boat', content: textToContent('Sails: two')}

test('the note is synced first, and then replaced by the organized text', async () => {
  const {world, show, organize, getText, getStored} = await openNote()
  show({type: 'doc', content: [...textToContent('Two sails, one rope').content, image]})
  let sent = ''
  const done = organize(() => {
    sent = getStored()!.sync!.status
    return organized
  })
  await world.clock.advance(20_000)
  await done
  expect(sent).toBe('synced')
  expect(getText()).toBe('image\nSails: two')
  expect(getStored()).toMatchObject({title: 'The boat', text: 'image\nSails: two'})
})

test('text typed during the AI request is kept', async () => {
  const {world, show, organize, getText} = await openNote()
  const done = organize(() => {
    show(textToContent('Two sails and a mast'))
    return organized
  })
  await Promise.all([
    expect(done).rejects.toThrow(organizeCopy.changedMeanwhile),
    world.clock.advance(20_000),
  ])
  expect(getText()).toBe('Two sails and a mast')
})

test('while offline, AI isn’t asked to organize an outdated text', async () => {
  const {world, device, show, organize, getText} = await openNote()
  device.setOnline(false)
  show(textToContent('Three sails'))
  const answer = jest.fn()
  await Promise.all([
    expect(organize(answer)).rejects.toThrow(organizeCopy.notSent),
    world.clock.advance(20_000),
  ])
  expect(answer).not.toHaveBeenCalled()
  expect(getText()).toBe('Three sails')
})
