import {
  EMPTY_LOCAL_SERIES_TOMBSTONES,
  addDiscardedSeriesCreateResponseTombstone,
  addLocalSeriesTombstone,
  commitTaskSeriesDelete,
  filterLocallyDeletedEventSeries,
  filterLocallyDeletedTaskSeries,
  getCreatedEventSeriesResponseIdentity,
  getCreatedTaskSeriesResponseIdentity,
  normalizeLocalSeriesTombstones,
  shouldDiscardSeriesCreateResponse,
} from './tombstones'

const none = {seriesIds: [], entityIds: []}
const make = (kind: 'task' | 'event', seriesId: string, ...entityIds: string[]) =>
  addLocalSeriesTombstone(EMPTY_LOCAL_SERIES_TOMBSTONES, kind, seriesId, entityIds)

test.each([
  [
    'the format of an older version',
    {task: {entityIds: ['e1']}, taskSeriesIds: [' s1 ', 's1', ' ']},
    ['s1'],
    ['e1'],
  ],
  ['both, the newer ones winning', {task: {seriesIds: ['s2']}, taskSeriesIds: ['s1']}, ['s2'], []],
  ['nothing', null, [], []],
  ['a list', ['s1'], [], []],
  ['invalid buckets', {task: [], event: 7}, [], []],
])('parses %s', (_situation, stored, seriesIds, entityIds) => {
  expect(normalizeLocalSeriesTombstones(stored)).toEqual({
    version: 1,
    task: {seriesIds, entityIds},
    event: none,
  })
})

test('removes a deleted series from every list, at any depth', () => {
  const inSeries = {id: 'a', title: '', seriesId: 's1'}
  const listed = {id: 'b', title: '', subtasks: [{id: 'c', title: ''}]}
  const kept = {id: 'd', title: ''}
  const parent = {id: 'e', title: '', subtasks: [kept, inSeries]}
  const tombstones = make('task', 's1', 'b')

  expect(filterLocallyDeletedTaskSeries([inSeries, listed, parent, kept], tombstones)).toEqual([
    {...parent, subtasks: [kept]},
    kept,
  ])
  const untouched = [kept, {...parent, subtasks: [kept]}]
  expect(filterLocallyDeletedTaskSeries(untouched, tombstones)).toBe(untouched)
  expect(filterLocallyDeletedEventSeries([inSeries, kept], make('event', 's1'))).toEqual([kept])
  // A task tombstone doesn't affect events.
  expect(filterLocallyDeletedEventSeries([inSeries], tombstones)).toEqual([inSeries])
})

test('a series deleted while its create was in flight is hidden under both IDs', () => {
  const tombstones = make('task', 'local-1')
  expect(shouldDiscardSeriesCreateResponse(tombstones, 'task', 'local-1', true)).toBe(true)
  expect(shouldDiscardSeriesCreateResponse(tombstones, 'event', 'local-1', true)).toBe(false)
  expect(shouldDiscardSeriesCreateResponse(tombstones, 'event', 'local-1', false)).toBe(true)

  const discard = (remoteId: string | null) =>
    addDiscardedSeriesCreateResponseTombstone(tombstones, 'task', 'local-1', remoteId, ['a']).task
  expect(discard(' s1 ')).toEqual({seriesIds: ['local-1', 's1'], entityIds: ['a']})
  expect(discard('local-1').seriesIds).toEqual(['local-1'])
  expect(discard(' ').seriesIds).toEqual(['local-1'])
})

test('the created series is identified with its occurrences', () => {
  const mine = {id: 'a', seriesId: 's1'}
  const others = [
    {id: 'b', seriesId: 's2'},
    {id: ' ', seriesId: 's1'},
  ]
  expect(
    getCreatedTaskSeriesResponseIdentity({
      series: {id: 's1'},
      tasks: [mine, ...others],
      occurrences: [mine, {id: 'c', seriesId: 's1'}],
    }),
  ).toEqual({kind: 'task', remoteSeriesId: 's1', entityIds: ['a', 'c']})
  expect(getCreatedEventSeriesResponseIdentity({series: {id: ' '}, events: [{id: 'd'}]})).toEqual({
    kind: 'event',
    remoteSeriesId: null,
    entityIds: [],
  })
})

describe('deleting a series on the service', () => {
  const commit = (failure: unknown, isAgreed = true) => {
    const log: unknown[] = []
    const result = commitTaskSeriesDelete({
      deleteRemote: () => (failure ? Promise.reject(failure) : Promise.resolve()),
      isNotFound: error => error === 404,
      promptMissingLocalCopy: () => Promise.resolve(isAgreed),
      refresh: () => Promise.reject(new Error('offline')),
      logFailure: error => log.push(error),
      createFailure: error => new Error(`not deleted: ${String(error)}`),
    })
    return {result, log}
  }

  test("asks whether to delete a series that the service doesn't have", async () => {
    await expect(commit(404).result).resolves.toBe('deletedLocally')
    await expect(commit(404, false).result).resolves.toBe('restore')
  })

  test('throws if the delete fails, but not if the following refresh fails', async () => {
    const failed = commit(500)
    await expect(failed.result).rejects.toThrow('not deleted: 500')
    expect(failed.log).toEqual([500])
    await expect(commit(null).result).resolves.toBeUndefined()
  })
})
