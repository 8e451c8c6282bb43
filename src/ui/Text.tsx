import type {ComponentProps} from 'react'
import {Platform, Text as PlainText, TextInput as PlainTextInput} from 'react-native'

/** A family name with a colon is valid in a browser's style only between quotes. */
export const RUBIK_REGULAR_FONT_FAMILY = Platform.OS === 'web' ? '"Rubik:Regular"' : 'Rubik:Regular'
export const RUBIK_REGULAR_TEXT_STYLE = {fontFamily: RUBIK_REGULAR_FONT_FAMILY}

let defaultStyle: typeof RUBIK_REGULAR_TEXT_STYLE | undefined

/** Makes Rubik the face of every text that names none. Called once the fonts are there. */
export function applyGlobalFontFamily() {
  defaultStyle = RUBIK_REGULAR_TEXT_STYLE
}

/** The platform's components offer no way to set a default face, so the app uses these two instead. */
export const Text = ({style, ...rest}: ComponentProps<typeof PlainText>) => (
  <PlainText {...rest} style={[defaultStyle, style]} />
)

/** A browser rings a text field at every press, not just for the keyboard: in black it would shout. */
const FOCUS_RING_STYLE = {outlineColor: '#c47a11'}
/** Where a hint is longer than the field, a browser would cut through a letter. */
const WHOLE_LETTERS: object = {textOverflow: 'ellipsis'}

/** For a field of several lines: on a phone it grows with its text by itself. */
export const AUTO_GROW_INPUT_STYLE: object | undefined =
  Platform.OS === 'web' ? {fieldSizing: 'content'} : undefined

export const TextInput = ({style, ...rest}: ComponentProps<typeof PlainTextInput>) => (
  <PlainTextInput
    {...rest}
    // The browser's component knows only this older name for what Enter does.
    {...(rest.submitBehavior && {blurOnSubmit: rest.submitBehavior === 'blurAndSubmit'})}
    style={[defaultStyle, FOCUS_RING_STYLE, WHOLE_LETTERS, style]}
  />
)
