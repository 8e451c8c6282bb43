/*
 * Sends a peer's encoded awareness state into a shared note through the socket events and checks
 * which cursor the note then holds for that peer. The socket is a stub that hands its event
 * handlers to the test.
 */
import {Awareness, encodeAwarenessUpdate} from 'y-protocols/awareness'
import * as Y from 'yjs'
import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import {toBase64} from './base64'
import {createSharedNote, type CollaborationSocketEvents} from './sharedNote'

const position = {type: null, tname: 'default', item: null, assoc: 0}
/**
 * With `type`, `item` and `tname` all null, the position has nothing to refer to and is rejected.
 */
const invalidPosition = {...position, tname: null}

test.each([
  ['in the document', {anchor: position, head: position}, true],
  ['without a position', {anchor: position, head: invalidPosition}, false],
  ['without a head', {anchor: position}, false],
])('a peer’s cursor %s is shown: %s', async (_case, cursor, isShown) => {
  let events: CollaborationSocketEvents | undefined
  const note = createSharedNote({
    isSmall: () => true,
    noteId: 'n1',
    unsentEdits: [],
    seed: {title: '', content: {type: 'doc', content: []}},
    clock: createVirtualClock(),
    openSocket(given) {
      events = given
      // `onConnect` is never called, so the note stays unconnected and sends no request, not even
      // in `leave()`.
      return {request: async () => ({error: 401}), setCredentials() {}, close() {}}
    },
    onReady() {},
    onStatus() {},
    onTitle() {},
    onUnsent() {},
    onEditsRefused() {},
  })
  note.start()
  const peer = new Awareness(new Y.Doc())
  peer.setLocalState({user: {id: 'ben'}, cursor})
  const update = toBase64(encodeAwarenessUpdate(peer, [peer.clientID]))
  events!.onEvent('note:awareness-updated', {noteId: 'n1', update})
  // An invalid cursor becomes null, but the peer stays in the list with its user.
  expect(note.awareness.getStates().get(peer.clientID)).toEqual({
    user: {id: 'ben'},
    cursor: isShown ? cursor : null,
  })
  peer.destroy()
  note.leave()
  await flushPromises()
})
