import type {CalendarEvent} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {getHeaderDate, getHeaderLayout} from './headerDate'
import {getMeetingDetail} from './meeting'
import {getStatusLine} from './statusLine'

beforeAll(() => i18n.setLanguage('en'))

const now = new Date(2026, 2, 16, 9, 30)
const at = (day: number, hour: number, minute: number) =>
  new Date(2026, 2, day, hour, minute).toISOString()

test.each([
  ['today', {updatedAt: at(16, 8, 5)}, /^Today, 0?8:05/],
  ['yesterday', {updatedAt: at(15, 23, 59)}, /^Yesterday, 11:59/],
  ['before that', {createdAt: at(14, 8, 5)}, /^Mar 14, 0?8:05/],
  ['at an unknown time', {updatedAt: 'soon'}, /^Today, 0?9:30/],
])('a note changed %s', (_situation, note, expected) => {
  expect(getHeaderDate(note, now).label).toMatch(expected)
})

test('the header’s date is shortened or hidden if there is too little space', () => {
  const load = {windowWidth: 360, canEdit: true, canDelete: true, memberCount: 0, hasAgent: false}
  expect(getHeaderDate({updatedAt: at(6, 8, 5)}, now).short).toEqual({day: '06.03', time: '08:05'})
  expect(getHeaderLayout({...load, canDelete: false}).isCompact).toBe(false)
  expect(getHeaderLayout({...load, memberCount: 3}).isCompact).toBe(true)
  expect(getHeaderLayout({...load, windowWidth: 760, memberCount: 3}).isCompact).toBe(false)
  expect(getHeaderLayout({...load, windowWidth: 320, memberCount: 3}).hasDate).toBe(true)
  const enlarged = getHeaderLayout({...load, windowWidth: 260})
  expect(enlarged).toMatchObject({hasDate: false, sideWidth: undefined})
})

const readyStatus = {
  isDraft: false,
  isOwner: false,
  access: {status: 'ready', errorStatus: null},
  role: 'editor',
  hasEditorFailed: false,
  isCollaborative: true,
  collaborationStatus: 'connected',
} as const
const denied = (errorStatus: number | null) => ({status: 'error', errorStatus}) as const

test.each([
  ['there is nothing to report', {}, null],
  ['the session has expired', {access: denied(401)}, 'Session expired. Sign in again.'],
  ['access was revoked', {access: denied(404)}, 'The server denied access to this note.'],
  ['the app is locked', {access: denied(423)}, 'Session locked. Enter your PIN.'],
  ['the access check failed', {access: denied(500)}, 'Could not check access. Editing is paused.'],
  ["the owner's check failed", {isOwner: true, access: denied(500)}, null],
  [
    'the editor failed during the check',
    {hasEditorFailed: true, access: {status: 'pending', errorStatus: null}},
    'Editor error. Close and reopen the note.',
  ],
  ['the user is a viewer', {role: 'viewer', isCollaborative: false}, 'View only'],
  [
    'the connection is lost',
    {collaborationStatus: 'disconnected'},
    'Connection lost. Waiting to reconnect.',
  ],
] as const)('the status line when %s', (_situation, facts, expected) => {
  expect(getStatusLine({...readyStatus, ...facts})?.text ?? null).toBe(expected)
})

test.each([
  ['for the whole day', {date: '2026-03-12', allDay: true}, 'Mar 12, all day'],
  ['at a time of the clock', {date: '2026-03-12', start: '09:30:00'}, 'Mar 12, 09:30'],
  ['at an early hour', {date: '2026-03-12', start: '9:30:00'}, 'Mar 12, 9:30'],
  ['without a date', {}, ''],
])('a meeting %s', (_situation, event, expected) => {
  expect(getMeetingDetail(event as CalendarEvent)).toBe(expected)
})
