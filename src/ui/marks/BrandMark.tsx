import {View} from 'react-native'
import Svg, {Path} from 'react-native-svg'
import {useColors} from '../theme/ThemeProvider'

interface BrandMarkProps {
  name: 'google' | 'apple' | 'telegram'
  size?: number
}

/** Logo of a service for signing in or connecting an account. */
export function BrandMark({name, size = 20}: BrandMarkProps) {
  if (name === 'google') return <GoogleMark size={size} />
  if (name === 'apple') return <AppleMark size={size} />
  return <TelegramMark size={size} />
}

const GoogleMark = ({size}: {size: number}) => (
  <Svg width={size} height={size} viewBox="0 0 18 18" pointerEvents="none">
    <Path
      fill="#4285F4"
      fillRule="evenodd"
      d="M17.64 9.2c0-.64-.06-1.25-.16-1.84H9v3.48h4.84a4.14 4.14 0 0 1-1.8 2.72v2.26h2.92a8.78 8.78 0 0 0 2.68-6.62z"
    />
    <Path
      fill="#34A853"
      fillRule="evenodd"
      d="M9 18c2.43 0 4.47-.8 5.96-2.18l-2.92-2.26c-.8.54-1.83.86-3.04.86a5.36 5.36 0 0 1-5.04-3.71H.96v2.33A9 9 0 0 0 9 18z"
    />
    <Path
      fill="#FBBC05"
      fillRule="evenodd"
      d="M3.96 10.71a5.4 5.4 0 0 1 0-3.42V4.96h-3a9 9 0 0 0 0 8.08l3-2.33z"
    />
    <Path
      fill="#EA4335"
      fillRule="evenodd"
      d="M9 3.58c1.32 0 2.5.45 3.44 1.35l2.58-2.59A9 9 0 0 0 .96 4.96l3 2.33A5.36 5.36 0 0 1 9 3.58z"
    />
  </Svg>
)

const AppleMark = ({size}: {size: number}) => (
  <Svg width={(size * 5) / 6} height={size} viewBox="2 0 20 24" pointerEvents="none">
    <Path
      fill={useColors().ink}
      d="M12.15 6.9c-.95 0-2.41-1.08-3.96-1.04a5.9 5.9 0 0 0-4.96 3.01c-2.12 3.68-.55 9.1 1.52 12.09 1.01 1.45 2.2 3.09 3.79 3.04 1.52-.07 2.09-.99 3.93-.99 1.83 0 2.35.99 3.96.95 1.64-.03 2.68-1.48 3.68-2.95a13 13 0 0 0 1.66-3.41 5.3 5.3 0 0 1-3.22-4.86 5.43 5.43 0 0 1 2.6-4.56 5.6 5.6 0 0 0-4.39-2.37c-2-.16-3.67 1.09-4.61 1.09zM15.53 3.83A5.3 5.3 0 0 0 16.78 0a5.4 5.4 0 0 0-3.54 1.82 5 5 0 0 0-1.27 3.71 4.5 4.5 0 0 0 3.56-1.7z"
    />
  </Svg>
)

const TELEGRAM_DISC =
  'M20 10A10 10 0 1 1 0 10a10 10 0 0 1 20 0zM14.64 6.81q-.08.81-.29 2.18-.2 1.33-.44 2.7-.24 1.37-.4 2.3-.24 1.05-.69 1.01-.64 0-1.25-.48-.16-.12-.32-.25-.69-.44-1.17-.8-.48-.32-1.09-.69-.6-.44-.48-.72.08-.33.48-.65.12-.12.24-.24.04-.08.45-.4.64-.61 1.41-1.37.81-.73.89-.93.04-.04-.04-.16-.13-.08-.21-.04-.16.04-4.23 2.82-.6.4-1.09.36-.28 0-.72-.12-.45-.08-.81-.24-.12-.04-.24-.04-.85-.2-.85-.61.04-.28.73-.56 4.39-1.9 5.84-2.5 2.02-.85 2.74-1.09.77-.28.97-.28.2 0 .41.12.12.12.16.28z'

/** Slightly enlarged, so that it looks as big as the other logos. */
const TelegramMark = ({size}: {size: number}) => (
  <View style={{width: size, height: size, transform: [{scale: 1.12}]}}>
    <Svg width={size} height={size} viewBox="-0.32 -0.32 20.64 20.64" pointerEvents="none">
      <Path d={TELEGRAM_DISC} fill="#2AABEE" fillRule="evenodd" />
    </Svg>
  </View>
)
