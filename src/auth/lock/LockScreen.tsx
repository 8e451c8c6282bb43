import {type ComponentRef, type ReactNode, useRef, useState} from 'react'
import {Image, Modal, ScrollView, StyleSheet, useWindowDimensions, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {AIEmptyIcon} from '@/ui/marks/AIEmptyIcon'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useModalFocus} from '@/ui/useModalFocus'

interface LockScreenProps {
  title: string
  colors: ThemePalette
  /** Shows the sign-in screen's picture in the background. */
  hasPicture: boolean
  children: ReactNode
}

const MARGIN = 16
/** Minimum height for the brand. A phone in landscape has less and needs it for the keypad. */
const MIN_HEIGHT_WITH_BRAND = 460

/**
 * Covers the whole app, including open sheets and alerts. Render it only while the app is locked: a newly
 * mounted window is above all windows opened earlier. The back key does nothing.
 */
export function LockScreen({title, colors, hasPicture, children}: LockScreenProps) {
  const insets = useSafeAreaInsets()
  const availableHeight = useWindowDimensions().height - insets.top - insets.bottom - 2 * MARGIN
  const [heightWithOrb, setHeightWithOrb] = useState(0)
  // Hidden on a low screen, where it would be cut off.
  const hasOrb = heightWithOrb <= availableHeight
  const window = useModalFocus()
  const page = useRef<ComponentRef<typeof ScrollView>>(null)
  const hasBrand = availableHeight >= MIN_HEIGHT_WITH_BRAND
  return (
    <Modal statusBarTranslucent navigationBarTranslucent animationType="fade" aria-label={title}>
      {/* Takes the initial keyboard focus, so Tab moves to the first control and Enter presses nothing. */}
      <View
        ref={window}
        tabIndex={-1}
        style={[styles.screen, {backgroundColor: hasPicture ? colors.cream : colors.background}]}
      >
        {hasPicture ? (
          <Image
            source={require('../../../assets/images/auth-bg-mobile.png') as number}
            resizeMode="stretch"
            style={styles.picture}
            accessible={false}
          />
        ) : null}
        <ScrollView
          ref={page}
          // On a low screen, scrolls the brand out of view to show the keypad and the buttons below it.
          // Without the brand, the keypad is already at the top.
          onContentSizeChange={() => {
            if (hasBrand) page.current?.scrollToEnd({animated: false})
          }}
          bounces={false}
          showsVerticalScrollIndicator={false}
          contentContainerStyle={[
            styles.page,
            {paddingTop: insets.top + MARGIN, paddingBottom: insets.bottom + MARGIN},
          ]}
        >
          <View
            style={styles.column}
            onLayout={({nativeEvent}) => {
              if (hasOrb) setHeightWithOrb(nativeEvent.layout.height)
            }}
          >
            {hasBrand && (
              <View style={styles.brand}>
                {hasOrb && <AIEmptyIcon size={92} />}
                <Text style={[styles.name, {color: colors.ink}]}>Tandeo</Text>
              </View>
            )}
            {children}
          </View>
        </ScrollView>
      </View>
    </Modal>
  )
}

const styles = StyleSheet.create({
  screen: {flex: 1, outlineStyle: 'solid', outlineWidth: 0},
  picture: {position: 'absolute', top: 0, left: 0, width: '100%', height: '100%'},
  page: {flexGrow: 1, alignItems: 'center', justifyContent: 'center', paddingHorizontal: 24},
  column: {width: '100%', maxWidth: 430},
  brand: {alignItems: 'center', marginBottom: 14},
  name: {fontFamily: 'PlushTrialMedium', fontSize: 34, lineHeight: 42},
})
