import {type DimensionValue, Platform, type ViewStyle} from 'react-native'

const COLUMN_WIDTH = 760

/** The AI tab has its own layout for wide browser windows. */
const isCentered = (tab: string) => Platform.OS === 'web' && tab !== 'ai'

const column: ViewStyle = {width: '100%', maxWidth: COLUMN_WIDTH, marginHorizontal: 'auto'}
const scene: ViewStyle = {
  paddingHorizontal: `max(0px, calc(50% - ${COLUMN_WIDTH / 2}px))` as DimensionValue,
}

/** Centres content in a column of limited width, for wide browser windows. */
export const centeredColumnStyle = (tab: string) => (isCentered(tab) ? column : undefined)

/**
 * Centres a tab's content with padding. The tab itself keeps its full width, because its background must
 * hide the other tabs, which stay mounted behind it.
 */
export const centeredSceneStyle = (tab: string) => (isCentered(tab) ? scene : undefined)
