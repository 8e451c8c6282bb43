import {type DimensionValue, Platform, type ViewStyle} from 'react-native'

const COLUMN_WIDTH = 760

/** The AI tab has a layout of its own for a wide browser window. */
const isCentered = (tab: string) => Platform.OS === 'web' && tab !== 'ai'

const column: ViewStyle = {width: '100%', maxWidth: COLUMN_WIDTH, marginHorizontal: 'auto'}
const scene: ViewStyle = {
  paddingHorizontal: `max(0px, calc(50% - ${COLUMN_WIDTH / 2}px))` as DimensionValue,
}

/**
 * In a wide browser window a screen made for a phone is one column in the middle, with its names whole
 * and its buttons near.
 */
export const centeredColumnStyle = (tab: string) => (isCentered(tab) ? column : undefined)

/** The same for a whole tab, whose background has to hide the tabs that a browser leaves behind it. */
export const centeredSceneStyle = (tab: string) => (isCentered(tab) ? scene : undefined)
