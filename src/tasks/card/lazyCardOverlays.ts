import {lazyComponent} from '@/ui/lazyComponent'

// What a row opens is loaded once the list stands.
const pickers = () => import('./CardPickers')

export const CardAssigneePopover = lazyComponent(pickers, 'CardAssigneePopover')
export const CardDatePopover = lazyComponent(pickers, 'CardDatePopover')
export const CardPriorityPopover = lazyComponent(pickers, 'CardPriorityPopover')
export const CardWorkspacePopover = lazyComponent(pickers, 'CardWorkspacePopover')
export const CardRunSheet = lazyComponent(() => import('./CardRunSheet'), 'CardRunSheet')
export const CardSubtasks = lazyComponent(() => import('./CardSubtasks'), 'CardSubtasks')
