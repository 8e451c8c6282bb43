import type {ReactNode} from 'react'
import {ViewSwitch} from '@/ui/ViewSwitch'

/** Layout for a panel that switches between its list and a detail view. */
export const PanelViews = (views: {view: string; children: ReactNode}) => (
  <ViewSwitch {...views} style={{gap: 18}} />
)
