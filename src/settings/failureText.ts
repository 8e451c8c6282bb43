import {getServiceMessage} from '@/auth/api/errors'
import {settingsCopy} from './copy'

/** The service's own words. What else can fail has a message for developers only. */
export const failureText = (
  error: unknown,
  otherwise: string = settingsCopy.misc.tryAgain,
): string => getServiceMessage(error) ?? otherwise
