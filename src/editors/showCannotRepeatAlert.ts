import {showAlert} from '@/platform/alerts'

interface CannotRepeatTexts {
  repeatExistingTitle: string
  repeatExistingBody: string
}

/** The service can't turn a saved task or event into a series. */
export const showCannotRepeatAlert = (texts: CannotRepeatTexts) =>
  showAlert(texts.repeatExistingTitle, texts.repeatExistingBody)
