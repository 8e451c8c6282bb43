import {Platform} from 'react-native'

/**
 * Labels a group of buttons whose labels also occur in other groups. Only for browsers: on phones, screen
 * readers would focus the group itself.
 */
export const labeledGroupProps = (name: string) =>
  Platform.OS === 'web' ? ({role: 'group', 'aria-label': name} as const) : undefined
