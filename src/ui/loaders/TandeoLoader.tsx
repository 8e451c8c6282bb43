/*
 * Fills the screen with a layered gradient and a centered orb, over which a loading label and
 * three dots pulse. The reduced-motion setting is read once here and passed to the orb and the
 * dots, so all parts follow the same value. Each animation takes a looping number and derives
 * opacity and transforms from it.
 */
import {useId} from 'react'
import {StyleSheet, useWindowDimensions, View} from 'react-native'
import Animated, {Easing, interpolate, useAnimatedStyle} from 'react-native-reanimated'
import Svg, {Defs, LinearGradient, RadialGradient, Rect, Stop} from 'react-native-svg'
import {useTranslation} from '@/i18n/i18n'
import {Text} from '../Text'
import {fullScreenOrbSize} from './sizes'
import {TandeoOrbLoader} from './TandeoOrbLoader'
import {useLoop} from './useLoop'
import {useReduceMotion} from './useReduceMotion'

const EASING = Easing.inOut(Easing.sin)

/** Full-screen loader, shown while the session is restored at startup. */
export function TandeoLoader() {
  const {t} = useTranslation()
  const {width} = useWindowDimensions()
  const reducedMotion = useReduceMotion()
  // Runs from 0 to 1 and back, so the label never jumps between rounds.
  const pulse = useLoop(reducedMotion, {
    from: 0,
    to: 1,
    duration: 3000,
    easing: EASING,
    backAndForth: true,
    staticValue: 0.5,
  })
  // Opacity goes from 0.72 to 1 while the label rises from 1 point below its place to 2 above. The
  // static value of 0.5 corresponds to an opacity of 0.86 and a shift of -0.5.
  const pulseStyle = useAnimatedStyle(() => ({
    opacity: 0.72 + 0.28 * pulse.get(),
    transform: [{translateY: 1 - 3 * pulse.get()}],
  }))
  // The label covers the same square as the orb, so its text is centered on it at each size.
  const size = fullScreenOrbSize(width)
  // The line height follows the font size: 18 gives 24, and 16 gives 22.
  const fontSize = width >= 600 ? 18 : 16

  return (
    <View role="progressbar" aria-live="polite" aria-busy style={styles.screen}>
      <Background />
      <View style={{width: size, height: size}}>
        <TandeoOrbLoader size={size} accessible={false} reducedMotion={reducedMotion} />
        <Animated.View style={[styles.label, pulseStyle]}>
          <Text style={[styles.text, {fontSize, lineHeight: fontSize + 6}]}>
            {t('common.loading')}
          </Text>
          <View style={styles.dots}>
            <LoadingDot index={0} reducedMotion={reducedMotion} />
            <LoadingDot index={1} reducedMotion={reducedMotion} />
            <LoadingDot index={2} reducedMotion={reducedMotion} />
          </View>
        </Animated.View>
      </View>
    </View>
  )
}

/**
 * The first and last output for these points must be equal, or the dots would jump when a cycle
 * wraps.
 */
const CYCLE = [0, 0.5, 1]

function LoadingDot({index, reducedMotion}: {index: number; reducedMotion: boolean}) {
  // Offsets the dots by a third of a cycle each: they start at 0, 1/3 and 2/3, so they light up at
  // different times.
  const start = index / 3
  const beat = useLoop(reducedMotion, {
    from: start,
    to: start + 1,
    duration: 2200,
    easing: EASING,
    staticValue: 0,
  })
  const dotStyle = useAnimatedStyle(() => {
    // Brings the value back into one cycle. The second dot runs from 0.33 to 1.33, and both ends
    // give 0.33, so restarting the loop is seamless. The static value 0 gives a dot at its
    // dimmest, unscaled and unshifted.
    const cycle = beat.get() % 1
    return {
      opacity: interpolate(cycle, CYCLE, [0.4, 1, 0.4]),
      transform: [
        {translateY: interpolate(cycle, CYCLE, [0, -2, 0])},
        {scale: interpolate(cycle, CYCLE, [1, 1.4, 1])},
      ],
    }
  })
  return <Animated.View style={[styles.dot, dotStyle]} />
}

/**
 * Paints three full-size rectangles over each other: an opaque vertical gradient, then a glow and
 * a corner tint that both fade to transparent.
 */
function Background() {
  const id = useId()
  // The IDs get a unique suffix because SVG IDs are shared by the whole page in browsers. The
  // array's order is also the paint order, so the opaque background must come first.
  const layers = ['loaderBackground', 'loaderGlow', 'loaderCorner'].map(name => `${name}${id}`)
  const [background, glow, corner] = layers
  return (
    <View style={styles.background}>
      <Svg width="100%" height="100%">
        <Defs>
          <LinearGradient id={background} x1="0%" y1="0%" x2="0%" y2="100%">
            <Stop offset={0} stopColor="#FFFAF4" />
            <Stop offset={1} stopColor="#F8EEE3" />
          </LinearGradient>
          <RadialGradient id={glow} cx="50%" cy="42%" fx="50%" fy="42%" r="62%">
            <Stop offset={0} stopColor="#FFFFFF" stopOpacity={0.96} />
            <Stop offset={0.38} stopColor="#FFFCF7" stopOpacity={0.7} />
            <Stop offset={1} stopColor="#EFC39E" stopOpacity={0} />
          </RadialGradient>
          <RadialGradient id={corner} cx="15%" cy="8%" fx="15%" fy="8%" r="82%">
            <Stop offset={0} stopColor="#E7A96F" stopOpacity={0.18} />
            <Stop offset={1} stopColor="#E7A96F" stopOpacity={0} />
          </RadialGradient>
        </Defs>
        {layers.map(layer => (
          <Rect key={layer} width="100%" height="100%" fill={`url(#${layer})`} />
        ))}
      </Svg>
    </View>
  )
}

/**
 * The background and label are taken out of the layout with `inset: 0`, so neither shifts the orb
 * from the center, and both let touches through.
 */
const styles = StyleSheet.create({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    backgroundColor: '#FFFAF4',
  },
  background: {position: 'absolute', inset: 0, pointerEvents: 'none'},
  label: {
    position: 'absolute',
    inset: 0,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    pointerEvents: 'none',
  },
  text: {
    fontWeight: '600',
    letterSpacing: 0.16,
    color: 'rgba(255,252,247,0.96)',
    textShadowColor: 'rgba(46,24,16,0.28)',
    textShadowOffset: {width: 0, height: 2},
    textShadowRadius: 12,
  },
  dots: {flexDirection: 'row', gap: 7},
  dot: {
    width: 5,
    height: 5,
    borderRadius: 2.5,
    backgroundColor: 'rgba(255,249,240,0.76)',
    boxShadow: '0 2px 8px rgba(46,24,16,0.18)',
  },
})
