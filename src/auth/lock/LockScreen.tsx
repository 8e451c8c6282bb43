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
  /** The sign-in screen's picture lies behind. */
  hasPicture: boolean
  children: ReactNode
}

const MARGIN = 16
/** A phone that lies on its side has less, and needs it for the keys. */
const BRAND_ROOM = 460

/**
 * Covers the whole app, open sheets and alerts included. Draw it only while something is locked: a
 * window that is made anew stands above everything that was open before. The back key does nothing.
 */
export function LockScreen({title, colors, hasPicture, children}: LockScreenProps) {
  const insets = useSafeAreaInsets()
  const room = useWindowDimensions().height - insets.top - insets.bottom - 2 * MARGIN
  const [heightWithOrb, setHeightWithOrb] = useState(0)
  // On a low screen it would be cut in two.
  const hasOrb = heightWithOrb <= room
  const window = useModalFocus()
  const page = useRef<ComponentRef<typeof ScrollView>>(null)
  const hasBrand = room >= BRAND_ROOM
  return (
    <Modal statusBarTranslucent navigationBarTranslucent animationType="fade" aria-label={title}>
      {/* The keyboard's focus starts here: Tab leads to the first control, and Enter presses none yet. */}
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
          // On a low screen the brand gives way, not the keys and the ways out below them; where it has gone
          // already, the keys come first.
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
