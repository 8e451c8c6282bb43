import {Platform, type ViewStyle} from 'react-native'

const COLUMN_WIDTH = 760

const column: ViewStyle = {width: '100%', maxWidth: COLUMN_WIDTH, marginHorizontal: 'auto'}

/**
 * In a wide browser window a screen made for a phone is one column in the middle, with its names whole
 * and its buttons near. The AI tab has a layout of its own there.
 */
export const calmColumn = (tab: string): ViewStyle | undefined =>
  Platform.OS === 'web' && tab !== 'ai' ? column : undefined
