import * as fc from 'fast-check'
import {applyDelta, createDelta} from './documentDelta'

const records = (count: number) =>
  Array.from({length: count}, (_, id) => ({id, title: `Task ${id}`}))
const roundTrip = (before: object[], after: object[]) => {
  const {text} = createDelta('1', {tasks: before}, {tasks: after}, {cursor: 'c2'})
  const stored = JSON.parse(JSON.stringify({tasks: before, cursor: 'c1'})) as Record<
    string,
    unknown
  >
  return {text, document: applyDelta(stored, JSON.parse(text))}
}

test('document and delta restore the list after random edits', () => {
  const step = fc.record({
    kind: fc.constantFrom('edit', 'remove', 'insert', 'move'),
    at: fc.nat(40),
    to: fc.nat(40),
  })
  fc.assert(
    fc.property(fc.nat(30), fc.array(step, {maxLength: 12}), (count, steps) => {
      const before = records(count)
      const after: {id: number; title: string}[] = [...before]
      for (const [number, {kind, at, to}] of steps.entries()) {
        if (kind === 'insert') after.splice(at, 0, {id: 100 + number, title: 'New'})
        else if (at < after.length) {
          if (kind === 'edit') after[at] = {...after[at]!, title: `Edited ${number}`}
          const [taken] = kind === 'edit' ? [] : after.splice(at, 1)
          if (kind === 'move' && taken) after.splice(to, 0, taken)
        }
      }
      expect(roundTrip(before, after).document).toEqual({tasks: after, cursor: 'c2'})
    }),
  )
})

test('the delta for one edit in a large list contains one record', () => {
  const before = records(5000)
  const after = before.with(2500, {id: 2500, title: 'Edited'})
  expect(roundTrip(before, after).text.length).toBeLessThan(200)
})

test('a delta for another document is rejected', () => {
  const held = records(9)
  const {text} = createDelta('1', {tasks: held}, {tasks: held.slice(3)}, {})
  const changes: unknown = JSON.parse(text)
  expect(() => applyDelta({tasks: records(4)}, changes)).toThrow('another document')
  expect(() => applyDelta({tasks: held}, [changes])).toThrow('no record')
})
