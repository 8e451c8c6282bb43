/*
 * Checks the layout choice on both sides of its width limits, the badge position for one, two and
 * three digits, and the badge text.
 */
import {formatBadgeCount} from '../formatBadgeCount'
import {getBellBadgePosition, HEADER_LAYOUTS, getHeaderLayout} from './headerLayout'

const {regular, compact, aiTablet, aiWide} = HEADER_LAYOUTS

test.each([
  ['/ai', 699, compact],
  ['/ai', 700, aiTablet],
  ['/ai', 859, aiTablet],
  ['/ai', 860, aiWide],
  ['/tasks', 1280, regular],
])('%s at %i points', (path, width, layout) => {
  // Compares by identity, so a copy with equal sizes would fail.
  expect(getHeaderLayout(path, width)).toBe(layout)
})

test.each([
  [regular, 7, {top: 0, right: 0, minWidth: 14}],
  [regular, 10, {top: 0, right: -4, minWidth: 14}],
  [aiWide, 7, {top: 1, right: 7, minWidth: 23}],
  [aiWide, 10, {top: 1, right: -4, minWidth: 23}],
  [compact, 7, {top: 5, right: 1, minWidth: 14, paddingHorizontal: 4}],
  [compact, 10, {top: 5, right: 0, width: 18, paddingHorizontal: 0}],
  [compact, 100, {top: 5, right: 0, width: 21, paddingHorizontal: 0}],
])('the badge position depends on its digits (%#)', (layout, unread, position) => {
  // Compares only the listed properties; the height, for instance, isn't checked.
  expect(getBellBadgePosition(layout, unread)).toMatchObject(position)
})

// 99 is the last count shown exactly. A value that isn't a number, even '3', gives no text.
test.each([
  [0, undefined],
  [99, '99'],
  [100, '99+'],
  ['3', undefined],
  [undefined, undefined],
])('the badge text for %j is %j', (count, text) => {
  expect(formatBadgeCount(count)).toBe(text)
})
