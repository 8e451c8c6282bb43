import type {ComponentProps} from 'react'
import {Platform, Text as PlainText, TextInput as PlainTextInput} from 'react-native'

/** In CSS, a font family with a colon must be quoted. */
export const RUBIK_REGULAR_FONT_FAMILY = Platform.OS === 'web' ? '"Rubik:Regular"' : 'Rubik:Regular'
export const RUBIK_REGULAR_TEXT_STYLE = {fontFamily: RUBIK_REGULAR_FONT_FAMILY}

let defaultStyle: typeof RUBIK_REGULAR_TEXT_STYLE | undefined

/** Makes Rubik the default font of `Text` and `TextInput`. Call it after the fonts have loaded. */
export function applyGlobalFontFamily() {
  defaultStyle = RUBIK_REGULAR_TEXT_STYLE
}

/** React Native has no default font setting, so the app uses this `Text` and `TextInput`. */
export const Text = ({style, ...rest}: ComponentProps<typeof PlainText>) => (
  <PlainText {...rest} {...liveRegionProps(rest['aria-live'])} style={[defaultStyle, style]} />
)

/** React Native's `Text` ignores `aria-live`, unlike its `View`. */
const liveRegionProps = (live: ComponentProps<typeof PlainText>['aria-live']) =>
  live && Platform.OS !== 'web'
    ? ({accessibilityLiveRegion: live === 'off' ? 'none' : live} as const)
    : undefined

/**
 * Browsers show the focus ring of a text field on every press, not only for keyboard focus, so it has a
 * subtle color.
 */
const FOCUS_RING_STYLE = {outlineColor: '#c47a11'}
/** Browsers would cut a long placeholder in the middle of a letter. */
const PLACEHOLDER_STYLE: object = {textOverflow: 'ellipsis'}

/** Makes a multiline field grow with its text in browsers. On phones it does so by default. */
export const AUTO_GROW_INPUT_STYLE: object | undefined =
  Platform.OS === 'web' ? {fieldSizing: 'content'} : undefined

export const TextInput = ({style, ...rest}: ComponentProps<typeof PlainTextInput>) => (
  <PlainTextInput
    {...rest}
    // React Native Web only supports the older prop `blurOnSubmit`.
    {...(rest.submitBehavior && {blurOnSubmit: rest.submitBehavior === 'blurAndSubmit'})}
    style={[defaultStyle, FOCUS_RING_STYLE, PLACEHOLDER_STYLE, style]}
  />
)
