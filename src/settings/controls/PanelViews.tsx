import type {ReactNode} from 'react'
import {ViewSwitch} from '@/ui/ViewSwitch'

/** Room in a panel for its list and what a row of it opens, one at a time. */
export const PanelViews = (views: {view: string; children: ReactNode}) => (
  <ViewSwitch {...views} style={{gap: 18}} />
)
