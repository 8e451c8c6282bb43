/** @jest-environment jsdom */
import type {ComponentRef} from 'react'
import type {View} from 'react-native'
import {trapFocus} from './trapFocus.web'

function openSheet() {
  const sheet = document.createElement('div')
  const background = document.createElement('div')
  const field = document.createElement('input')
  sheet.append(background, field)
  document.body.append(sheet)
  // trapFocus turns the parent of the view it gets into the dialog, so passing the background
  // makes `sheet` the trap.
  const restoreFocus = trapFocus(background as unknown as ComponentRef<typeof View>)
  return {
    field,
    close() {
      sheet.remove()
      restoreFocus()
    },
  }
}

test('a sheet that closes late leaves the focus in the sheet that has opened since', () => {
  const opener = document.createElement('button')
  document.body.append(opener)
  opener.focus()
  const first = openSheet()
  const second = openSheet()
  second.field.focus()
  const focused: unknown[] = []
  // Added after the second sheet has the focus, so it records only what closing the first one
  // moves.
  document.addEventListener('focusin', ({target}) => focused.push(target))
  // The focus is in the second dialog, which doesn't contain the opener, so restoreFocus returns
  // without touching it.
  first.close()
  expect(focused).toEqual([])
  expect(document.activeElement).toBe(second.field)
})
