import {Share} from 'react-native'
import type {ShareText} from './types'

/** In a browser it rejects where the system has no such menu. */
export const shareText: ShareText = async ({title, message}) => {
  await Share.share({title, message})
}
