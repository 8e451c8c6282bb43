import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {lazyComponent} from '@/ui/lazyComponent'
import type {CoachmarkOverlayProps} from './CoachmarkOverlay'

const CoachmarkOverlay = lazyComponent(() => import('./CoachmarkOverlay'), 'CoachmarkOverlay')

interface OnboardingCoachmarkProps extends CoachmarkOverlayProps {
  /** The highlighted control. It can still be pressed. */
  children: ReactNode
}

/** Highlights a control with a ring and a short instruction. */
export const OnboardingCoachmark = ({children, ...mark}: OnboardingCoachmarkProps) => (
  <View style={styles.target}>
    {children}
    <CoachmarkOverlay {...mark} />
  </View>
)

const styles = StyleSheet.create({target: {zIndex: 200, elevation: 200}})
