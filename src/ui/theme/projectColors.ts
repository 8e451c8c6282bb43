import {mixHex, normalizeHexColor} from './hexColors'
import {useTheme} from './ThemeProvider'

interface ProjectColors {
  color?: string
  bgColor?: string
  borderColor?: string
}

/**
 * Returns the colors of a project's label. The stored colors are made for the light theme, so they are
 * mixed with theme colors in the dark one.
 */
export function useProjectColors(project: ProjectColors | null | undefined): ProjectColors {
  const {
    colors: {ink, surface},
    mode,
  } = useTheme()
  const color = normalizeHexColor(project?.color)
  if (mode === 'light') {
    return {
      color,
      bgColor: normalizeHexColor(project?.bgColor),
      borderColor: normalizeHexColor(project?.borderColor),
    }
  }
  if (!color) return {}
  return {
    color: mixHex(color, ink, 0.62),
    bgColor: mixHex(color, surface, 0.7),
    borderColor: mixHex(color, surface, 0.5),
  }
}
