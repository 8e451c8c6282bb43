import type {ReactNode} from 'react'
import {StyleSheet, useWindowDimensions, View} from 'react-native'
import Animated, {Easing, interpolate, useAnimatedStyle} from 'react-native-reanimated'
import {useTranslation} from '@/i18n/i18n'
import {ovalPath, RIM_COLORS, rimTransform} from '../marks/orb'
import {orbSize} from './sizes'
import {SphereSvg} from './SphereSvg'
import {useLoop} from './useLoop'
import {useReduceMotion} from './useReduceMotion'

interface TandeoOrbLoaderProps {
  /** Set to false if a parent already announces the loading state. */
  accessible?: boolean
  /** Overrides the system setting. */
  reducedMotion?: boolean
  size?: number
}

const ROTATION_EASING = Easing.inOut(Easing.quad)

/** The app's loading indicator: a slowly rotating orb. */
export function TandeoOrbLoader({accessible = true, reducedMotion, size}: TandeoOrbLoaderProps) {
  const {t} = useTranslation()
  const {width} = useWindowDimensions()
  const systemReducesMotion = useReduceMotion()
  const isStatic = reducedMotion ?? systemReducesMotion
  const turn = useLoop(isStatic, {from: 0, to: 1, duration: 25_000, easing: ROTATION_EASING})
  const rotationStyle = useAnimatedStyle(() => ({transform: [{rotate: `${turn.get() * 360}deg`}]}))
  const side = size ?? orbSize(width)
  const announced = accessible
    ? ({
        accessible,
        role: 'progressbar',
        'aria-label': t('common.loading'),
        'aria-busy': true,
      } as const)
    : {accessible}

  return (
    <View {...announced} style={{width: side, height: side}}>
      <Animated.View style={[styles.fill, rotationStyle]}>
        <SphereLayer duration={6000} phase={0} reducedMotion={isStatic}>
          <SphereSvg
            gradientId="sphereFirst"
            gradientTransform={rimTransform(233.048, 241.501, 30, 144.975, 195.159)}
            colors={RIM_COLORS.first}
            path={ovalPath(233, 241.5, 202, 135.5, -40)}
          />
        </SphereLayer>
        <SphereLayer duration={5000} phase={0.27} reducedMotion={isStatic}>
          <SphereSvg
            gradientId="sphereSecond"
            gradientTransform={rimTransform(232.974, 240.989, -70, 144.975, 195.159)}
            colors={RIM_COLORS.second}
            path={ovalPath(233, 241.5, 202, 135.5, 40)}
          />
        </SphereLayer>
        <SphereLayer duration={4200} phase={0.58} reducedMotion={isStatic}>
          <SphereSvg
            circle
            gradientId="sphereThird"
            gradientTransform={rimTransform(232.955, 237.658, 90, 167.279, 167.279)}
            colors={RIM_COLORS.third}
          />
        </SphereLayer>
      </Animated.View>
    </View>
  )
}

interface SphereLayerProps {
  duration: number
  phase: number
  reducedMotion: boolean
  children: ReactNode
}

const LAYER_EASING = Easing.inOut(Easing.sin)
const CYCLE = [0, 0.5, 1]

function SphereLayer({duration, phase, reducedMotion, children}: SphereLayerProps) {
  const progress = useLoop(reducedMotion, {
    from: phase,
    to: phase + 1,
    duration,
    easing: LAYER_EASING,
  })
  const layerStyle = useAnimatedStyle(() => {
    const cycle = progress.get() % 1
    return {
      opacity: interpolate(cycle, CYCLE, [0.62, 0.9, 0.62]),
      transform: [
        {translateX: interpolate(cycle, CYCLE, [-3, 4, -3])},
        {translateY: interpolate(cycle, CYCLE, [2, -3, 2])},
        {scale: interpolate(cycle, CYCLE, [0.91, 1.06, 0.91])},
      ],
    }
  })
  return <Animated.View style={[styles.fill, layerStyle]}>{children}</Animated.View>
}

const styles = StyleSheet.create({fill: {position: 'absolute', inset: 0}})
