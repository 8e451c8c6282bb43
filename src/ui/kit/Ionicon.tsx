import type {ComponentProps} from 'react'
import {Ionicons} from '@/platform/ionicons'

type IoniconsProps = ComponentProps<typeof Ionicons>

export type IoniconName = IoniconsProps['name']

/** A letter of a font, which a screen reader would read into the words beside it. */
export const Ionicon = (props: Pick<IoniconsProps, 'name' | 'size' | 'color'>) => (
  <Ionicons aria-hidden {...props} />
)
