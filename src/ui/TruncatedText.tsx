import type {ComponentProps} from 'react'
import {Text} from './Text'
import {useLargeText} from './useLargeText'

/** Ends after `numberOfLines`, but takes what it needs where the letters are much larger than usual. */
export function TruncatedText({numberOfLines, ...rest}: ComponentProps<typeof Text>) {
  const isLarge = useLargeText()
  return isLarge ? (
    // A long word may not fit on a line of its own.
    <Text android_hyphenationFrequency="normal" {...rest} />
  ) : (
    <Text {...rest} numberOfLines={numberOfLines} />
  )
}
