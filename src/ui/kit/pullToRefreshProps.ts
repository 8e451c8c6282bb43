import {palettes, type ThemePalette} from '../theme/palettes'
import {useColors} from '../theme/ThemeProvider'

const refreshColors = ({ink, surface}: ThemePalette) => ({
  tintColor: ink,
  colors: [ink],
  progressBackgroundColor: surface,
})

/** Colors of the refresh spinner in the light theme. */
export const pullToRefreshProps = refreshColors(palettes.light)

/** Returns the colors of the refresh spinner in the current theme. */
export const usePullToRefreshProps = () => refreshColors(useColors())
