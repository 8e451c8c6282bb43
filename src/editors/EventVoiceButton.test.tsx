import {fireEvent, render, screen} from '@testing-library/react-native'
import {ThemeProvider} from '@/ui/theme/ThemeProvider'
import {EventVoiceButton} from './EventVoiceButton'
import {voiceButtonProps} from './voiceButtonProps'

test('a busy session shows its state and disables the button', async () => {
  const onPress = jest.fn()
  const show = (state: 'connecting' | 'recording' | 'parsing' | 'idle') =>
    render(
      <ThemeProvider>
        <EventVoiceButton
          {...voiceButtonProps({
            state,
            isRecording: state === 'recording',
            isBusy: state === 'connecting' || state === 'parsing',
            bars: [0.1, 0.1, 1],
          })}
          label="Voice input"
          onPress={onPress}
        />
      </ThemeProvider>,
    )
  for (const state of ['connecting', 'parsing'] as const) {
    await show(state)
    const button = screen.getByRole('button', {name: 'Voice input', busy: true, disabled: true})
    await fireEvent.press(button)
  }
  expect(onPress).not.toHaveBeenCalled()
  for (const state of ['idle', 'recording'] as const) {
    await show(state)
    await fireEvent.press(screen.getByRole('button', {busy: false}))
  }
  expect(onPress).toHaveBeenCalledTimes(2)
})
