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
    const due = [...frames]
    frames.clear()
    due.forEach(callback => callback())
  }
  const open = () => {
    presenter.setVisible(true)
    frame()
    presenter.handleAnimationStart()
    log.length = 0
  }
  return {presenter, log, frame, open, lock: () => (locked = true)}
}

test('closed by the user: the owner is asked once', () => {
  const {presenter, log, open} = setUp()
  open()
  presenter.closeByUser()
  presenter.dismissed()
  presenter.setVisible(false)
  presenter.dismissed()
  expect(log).toEqual(['dismiss', 'onClose', 'onDismissed'])
})

test('closed by the owner: only the end is reported', () => {
  const {presenter, log, open} = setUp()
  open()
  presenter.setVisible(false)
  presenter.dismissed()
  expect(log).toEqual(['dismiss', 'onDismissed'])
})

test('wanted again while it closes: it comes back when it has gone', () => {
  const {presenter, log, frame, open} = setUp()
  open()
  presenter.setVisible(false)
  presenter.setVisible(true)
  frame()
  expect(log).toEqual(['dismiss'])
  presenter.dismissed()
  frame()
  expect(log).toEqual(['dismiss', 'onDismissed', 'present'])
})

test('hidden before its frame: it never opens', () => {
  const {presenter, log, frame} = setUp()
  presenter.setVisible(true)
  presenter.setVisible(false)
  frame()
  expect(log).toEqual([])
})

test('hidden before it began to move: it closes as soon as it can', () => {
  const {presenter, log, frame} = setUp()
  presenter.setVisible(true)
  frame()
  presenter.setVisible(false)
  expect(log).toEqual(['present'])
  presenter.handleAnimationStart()
  expect(log).toEqual(['present', 'dismiss'])
})

test('closed by the user before it began to move: it leaves as soon as it can', () => {
  const {presenter, log, frame} = setUp()
  presenter.setVisible(true)
  presenter.closeByUser()
  frame()
  presenter.handleAnimationStart()
  presenter.dismissed()
  expect(log).toEqual(['present', 'dismiss', 'onClose', 'onDismissed'])
})

test('wanted again while it closes, then closed by the user: it stays away', () => {
  const {presenter, log, frame, open} = setUp()
  open()
  presenter.setVisible(false)
  presenter.setVisible(true)
  presenter.closeByUser()
  presenter.dismissed()
  presenter.setVisible(false)
  frame()
  expect(log).toEqual(['dismiss', 'onClose', 'onDismissed'])
})

test('swept away while locked: it comes back and the owner hears of no close', () => {
  const {presenter, log, frame, open, lock} = setUp()
  open()
  lock()
  presenter.dismissed()
  frame()
  expect(log).toEqual(['onDismissed', 'present'])
})

test('an owner that has gone is not called', () => {
  const {presenter, log, open} = setUp()
  open()
  presenter.forget()
  presenter.dismissed()
  expect(log).toEqual([])
})
