import {getSubtasksSheetHeight} from './TaskSubtasksSheet'

test.each([
  ['twelve subtasks, not measured yet', 800, 12, 0, 640],
  ['no subtasks', 800, 0, 0, 220],
  ['three subtasks, not measured yet', 800, 3, 0, 360],
  ['measured', 800, 3, 401.2, 426],
  ['more than fits', 799, 3, 2000, 639],
])('the sheet is as tall as %s', (_what, window, count, content, expected) => {
  expect(getSubtasksSheetHeight(window, count, content)).toBe(expected)
})
