import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {lazyComponent} from '@/ui/lazyComponent'
import type {CoachmarkOverlayProps} from './CoachmarkOverlay'

const CoachmarkOverlay = lazyComponent(() => import('./CoachmarkOverlay'), 'CoachmarkOverlay')

interface OnboardingCoachmarkProps extends CoachmarkOverlayProps {
  /** What is pointed at. It goes on taking the presses. */
  children: ReactNode
}

/** Points at one control: a ring around it and a short instruction beside it. */
export const OnboardingCoachmark = ({children, ...mark}: OnboardingCoachmarkProps) => (
  <View style={styles.target}>
    {children}
    <CoachmarkOverlay {...mark} />
  </View>
)

const styles = StyleSheet.create({target: {zIndex: 200, elevation: 200}})
