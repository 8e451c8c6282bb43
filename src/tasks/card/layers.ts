import {whenNeeded} from '@/ui/whenNeeded'

// What a row opens is loaded once the list stands.
const pickers = () => import('./CardPickers')

export const AssigneeLayer = whenNeeded(pickers, 'AssigneeLayer')
export const DateLayer = whenNeeded(pickers, 'DateLayer')
export const PriorityLayer = whenNeeded(pickers, 'PriorityLayer')
export const WorkspaceLayer = whenNeeded(pickers, 'WorkspaceLayer')
export const CardRunSheet = whenNeeded(() => import('./CardRunSheet'), 'CardRunSheet')
export const CardSubtasks = whenNeeded(() => import('./CardSubtasks'), 'CardSubtasks')
