import {BottomSheetTextInput as PackageTextInput} from '@gorhom/bottom-sheet'
import type {ComponentProps} from 'react'
import {RUBIK_REGULAR_TEXT_STYLE} from './Text'

/** A text field inside a `BottomSheet`. The sheet avoids the keyboard only for this component. */
export const BottomSheetTextInput = ({style, ...rest}: ComponentProps<typeof PackageTextInput>) => (
  <PackageTextInput {...rest} style={[RUBIK_REGULAR_TEXT_STYLE, style]} />
)
