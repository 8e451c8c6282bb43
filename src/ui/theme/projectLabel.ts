import {mixHex, toPaint} from './hexColors'
import {useTheme} from './ThemeProvider'

interface ProjectColors {
  color?: string
  bgColor?: string
}

/** A project's own colours are made for light paper: a dark screen takes tints of them. */
export function useProjectLabelColors({color, bgColor}: ProjectColors) {
  const {colors, mode} = useTheme()
  const own = toPaint(color)
  if (mode === 'light') return {text: own, background: toPaint(bgColor) ?? colors.cream}
  return {
    text: own && mixHex(own, colors.ink, 0.62),
    background: own ? mixHex(own, colors.surface, 0.7) : colors.cream,
  }
}
