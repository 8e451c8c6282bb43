import {Share} from 'react-native'
import type {ShareText} from './types'

/** Rejects in browsers without a share menu. */
export const shareText: ShareText = async ({title, message}) => {
  await Share.share({title, message})
}
