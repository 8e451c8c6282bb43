import {StyleSheet, View} from 'react-native'
import {AIEmptyIcon} from '@/ui/marks/AIEmptyIcon'
import {Text} from '@/ui/Text'
import {palettes} from '@/ui/theme/palettes'
import {authCopy} from './copy'

export function LoginBrand({iconSize, isDesktop}: {iconSize: number; isDesktop: boolean}) {
  return (
    <View style={[styles.brand, {width: iconSize, maxHeight: isDesktop ? 500 : 340}]}>
      <AIEmptyIcon size={iconSize} />
      <View style={styles.words}>
        <Text role="heading" style={[styles.name, isDesktop && styles.nameDesktop]}>
          Tandeo
        </Text>
        <Text style={[styles.tagline, isDesktop && styles.taglineDesktop]}>{authCopy.tagline}</Text>
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  brand: {alignSelf: 'center', overflow: 'hidden'},
  // The margins keep large text within the dark center of the orb.
  words: {position: 'absolute', top: '40%', left: '14%', right: '14%', alignItems: 'center'},
  name: {
    fontFamily: 'PlushTrialMedium',
    fontSize: 30,
    lineHeight: 38,
    color: palettes.light.surface,
  },
  nameDesktop: {fontSize: 46, lineHeight: 56},
  tagline: {
    marginTop: 2,
    fontSize: 14,
    lineHeight: 19,
    textAlign: 'center',
    color: palettes.light.creamStrong,
  },
  taglineDesktop: {fontSize: 17, lineHeight: 23},
})
