import type {Haptics} from './types'

const noop = () => {}

export const haptics: Haptics = {
  selection: noop,
  lightImpact: noop,
  mediumImpact: noop,
  success: noop,
  error: noop,
  keyPress: noop,
  confirm: noop,
  reject: noop,
}
