/*
 * Replays touch sequences on the rendered keypad and checks which digits it reports. Each script
 * is split into steps, and each step becomes a touch or press event on the key with that label.
 * The number of fingers that are down is carried from step to step, because the keypad uses it to
 * recognise overlapping touches.
 */
import {fireEvent, render, screen} from '@testing-library/react-native'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {PinKeypad} from './PinKeypad'

/**
 * "1+" starts a touch on key 1, "1-" ends it, and "1!" is the press event that the system creates from it.
 */
test.each([
  ['one finger', '1+ 1! 1- 2+ 2! 2- 2+ 2! 2-', '122'],
  ['both thumbs on a phone', '1+ 2+ 1! 1- 2- 3+ 3! 3-', '123'],
  ['both thumbs in a browser', '1+ 2+ 1- 2- 1+ 1- 1!', '121'],
  ['overlapping touches throughout', '1+ 2+ 1- 3+ 2- 1+ 3- 1-', '1231'],
  ['a screen reader, which sends only press events', '1! 1! 2!', '112'],
])('%s', async (_situation, touches, expected) => {
  const typed: string[] = []
  await render(
    <ScreenFrame>
      <PinKeypad onDigit={digit => typed.push(digit)} onBackspace={() => {}} />
    </ScreenFrame>,
  )
  let count = 0
  for (const [digit, what] of touches.split(' ')) {
    const key = screen.getByRole('button', {name: digit})
    if (what === '!') await fireEvent.press(key)
    else {
      // Counted before the event is sent, so a starting touch includes itself and an ending one
      // doesn't. In "1+ 2+" the lengths are 1 and 2, and the second start types both digits.
      count += what === '+' ? 1 : -1
      const nativeEvent = {touches: Array.from({length: count})}
      await fireEvent(key, what === '+' ? 'touchStart' : 'touchEnd', {nativeEvent})
    }
  }
  expect(typed.join('')).toBe(expected)
})
