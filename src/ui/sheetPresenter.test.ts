/*
 * Drives the presenter by hand: the test plays the modal, the frame clock and the user, while
 * present, dismiss and the two callbacks write to one log, so expectations check order as well as
 * count. A sheet opens in three steps, setVisible(true), a frame, then handlePositionChange, and
 * some tests stop between them to reach a particular state. The fake modal only logs, so a closing
 * ends when the test calls dismissed().
 */
import {createSheetPresenter} from './sheetPresenter'

function setUp() {
  const log: string[] = []
  const frames = new Set<() => void>()
  let locked = false
  const presenter = createSheetPresenter({
    modal: () => ({present: () => log.push('present'), dismiss: () => log.push('dismiss')}),
    nextFrame: callback => {
      frames.add(callback)
      return () => frames.delete(callback)
    },
    onClose: () => log.push('onClose'),
    onDismissed: () => log.push('onDismissed'),
    isLocked: () => locked,
  })
  const frame = () => {
    // Copied and cleared first, so a callback scheduled while these run waits for the next frame()
    // call.
    const due = [...frames]
    frames.clear()
    due.forEach(callback => callback())
  }
  const open = () => {
    presenter.setVisible(true)
    frame()
    presenter.handlePositionChange()
    // Drops 'present', so tests that use open() list only what happens afterwards.
    log.length = 0
  }
  return {presenter, log, frame, open, lock: () => (locked = true)}
}

test('closed by the user: onClose is called once', () => {
  const {presenter, log, open} = setUp()
  open()
  presenter.closeByUser()
  presenter.dismissed()
  presenter.setVisible(false)
  // The first dismissed() left the state closed, so this one returns early and logs nothing.
  presenter.dismissed()
  expect(log).toEqual(['dismiss', 'onClose', 'onDismissed'])
})

test('closed by setVisible: only onDismissed is called', () => {
  const {presenter, log, open} = setUp()
  open()
  presenter.setVisible(false)
  presenter.dismissed()
  expect(log).toEqual(['dismiss', 'onDismissed'])
})

test('reopened while closing: it is presented again after closing', () => {
  const {presenter, log, frame, open} = setUp()
  open()
  presenter.setVisible(false)
  presenter.setVisible(true)
  // The state is still hiding, so setVisible(true) scheduled nothing and this frame is empty.
  frame()
  expect(log).toEqual(['dismiss'])
  presenter.dismissed()
  frame()
  expect(log).toEqual(['dismiss', 'onDismissed', 'present'])
})

test('hidden before the next frame: it is never presented', () => {
  const {presenter, log, frame} = setUp()
  presenter.setVisible(true)
  presenter.setVisible(false)
  frame()
  expect(log).toEqual([])
})

test('hidden while opening: it is dismissed once it is open', () => {
  const {presenter, log, frame} = setUp()
  presenter.setVisible(true)
  frame()
  presenter.setVisible(false)
  expect(log).toEqual(['present'])
  presenter.handlePositionChange()
  expect(log).toEqual(['present', 'dismiss'])
})

test('closed by the user while opening: it is dismissed once it is open', () => {
  const {presenter, log, frame} = setUp()
  presenter.setVisible(true)
  // The sheet isn't open yet, so the request is only remembered; handlePositionChange carries it
  // out.
  presenter.closeByUser()
  frame()
  presenter.handlePositionChange()
  presenter.dismissed()
  expect(log).toEqual(['present', 'dismiss', 'onClose', 'onDismissed'])
})

test('reopened while closing, then closed by the user: it stays closed', () => {
  const {presenter, log, frame, open} = setUp()
  open()
  presenter.setVisible(false)
  presenter.setVisible(true)
  // A close requested during hiding cancels the reopening, so dismissed() calls onClose and
  // schedules no frame.
  presenter.closeByUser()
  presenter.dismissed()
  presenter.setVisible(false)
  frame()
  expect(log).toEqual(['dismiss', 'onClose', 'onDismissed'])
})

test('dismissed while locked: it is presented again without onClose', () => {
  const {presenter, log, frame, open, lock} = setUp()
  open()
  lock()
  presenter.dismissed()
  frame()
  expect(log).toEqual(['onDismissed', 'present'])
})

test('callbacks are not called after unmounting', () => {
  const {presenter, log, open} = setUp()
  open()
  presenter.dispose()
  presenter.dismissed()
  expect(log).toEqual([])
})
