import {Text} from '../Text'

/** Code points of the icons in the Ionicons font. */
const GLYPHS = {
  add: 0xf103,
  'add-circle-outline': 0xf105,
  'alert-circle-outline': 0xf114,
  'arrow-back': 0xf127,
  checkmark: 0xf21d,
  'checkmark-circle-outline': 0xf21f,
  close: 0xf24a,
  'document-text-outline': 0xf2b4,
  'documents-outline': 0xf2b7,
  'filter-outline': 0xf305,
  'link-outline': 0xf3b9,
  'list-outline': 0xf3bf,
  'mic-outline': 0xf45e,
  'moon-outline': 0xf461,
  'people-outline': 0xf4a3,
  play: 0xf4c6,
  refresh: 0xf514,
  'refresh-outline': 0xf518,
  'search-outline': 0xf563,
  send: 0xf565,
  'swap-vertical-outline': 0xf5b4,
}

export type IoniconName = keyof typeof GLYPHS

interface IoniconProps {
  name: IoniconName
  size: number
  color: string
}

/** An icon from the font, hidden from screen readers, which would read its character aloud. */
export const Ionicon = ({name, size, color}: IoniconProps) => (
  <Text
    aria-hidden
    selectable={false}
    allowFontScaling={false}
    style={{fontFamily: 'ionicons', fontSize: size, color}}
  >
    {String.fromCodePoint(GLYPHS[name])}
  </Text>
)
