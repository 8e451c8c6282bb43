import {lazyComponent} from '@/ui/lazyComponent'

// Popovers and sheets are loaded after the list has rendered.
const pickers = () => import('./CardPickers')

export const CardAssigneePopover = lazyComponent(pickers, 'CardAssigneePopover')
export const CardDatePopover = lazyComponent(pickers, 'CardDatePopover')
export const CardPriorityPopover = lazyComponent(pickers, 'CardPriorityPopover')
export const CardWorkspacePopover = lazyComponent(pickers, 'CardWorkspacePopover')
export const CardRunSheet = lazyComponent(() => import('./CardRunSheet'), 'CardRunSheet')
export const CardSubtasks = lazyComponent(() => import('./CardSubtasks'), 'CardSubtasks')
