import {palettes, type ThemePalette} from '../theme/palettes'
import {useColors} from '../theme/ThemeProvider'

const refreshColors = ({ink, surface}: ThemePalette) => ({
  tintColor: ink,
  colors: [ink],
  progressBackgroundColor: surface,
})

/** The light spinner, for either mode. */
export const pullToRefreshProps = refreshColors(palettes.light)

/** The spinner in the colours of the current mode. */
export const usePullToRefreshProps = () => refreshColors(useColors())
