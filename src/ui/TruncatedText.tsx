import type {ComponentProps} from 'react'
import {Text} from './Text'
import {useLargeText} from './useLargeText'

/** Truncates text after `numberOfLines`, except with large system fonts, which would hide too much. */
export function TruncatedText({numberOfLines, ...rest}: ComponentProps<typeof Text>) {
  const isLarge = useLargeText()
  return isLarge ? (
    // Hyphenates words that are longer than a line.
    <Text android_hyphenationFrequency="normal" {...rest} />
  ) : (
    <Text {...rest} numberOfLines={numberOfLines} />
  )
}
