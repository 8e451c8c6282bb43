import {StyleSheet, View} from 'react-native'
import Swipeable, {type SwipeableProps} from 'react-native-gesture-handler/ReanimatedSwipeable'
import {labeledGroupProps} from '../labeledGroupProps'
import type {useRowActions} from './useRowActions'

interface SwipeableCardProps extends SwipeableProps {
  title: string
  actions: Pick<ReturnType<typeof useRowActions>, 'row' | 'isRaised' | 'swipe'>
}

/** A card with round buttons at its sides, which are revealed by swiping. */
export const SwipeableCard = ({
  title,
  actions: {row, isRaised, swipe},
  ...props
}: SwipeableCardProps) => (
  <View {...labeledGroupProps(title)} style={isRaised ? styles.raised : styles.level}>
    <Swipeable
      ref={row}
      friction={1.5}
      leftThreshold={60}
      rightThreshold={60}
      overshootLeft={false}
      overshootRight={false}
      containerStyle={styles.row}
      childrenContainerStyle={styles.level}
      {...swipe}
      {...props}
    />
  </View>
)

const styles = StyleSheet.create({
  level: {zIndex: 1},
  raised: {zIndex: 50},
  // Must not clip the card's shadow, its corner badge or the card during a swipe.
  row: {overflow: 'visible'},
})
