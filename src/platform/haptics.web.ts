import type {Haptics} from './types'

const nothing = () => {}

export const haptics: Haptics = {
  selection: nothing,
  lightImpact: nothing,
  mediumImpact: nothing,
  success: nothing,
  error: nothing,
  keyPress: nothing,
  confirm: nothing,
  reject: nothing,
}
