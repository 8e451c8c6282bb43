import {Platform} from 'react-native'

/**
 * For a view whose buttons are called as those of its neighbours: a browser's screen reader then says
 * whose they are. A phone's reads from top to bottom, and would stop at the group itself.
 */
export const labeledGroupProps = (name: string) =>
  Platform.OS === 'web' ? ({role: 'group', 'aria-label': name} as const) : undefined
