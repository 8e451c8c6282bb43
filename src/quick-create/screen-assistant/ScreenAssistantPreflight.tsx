import type {ReactNode} from 'react'
import {Pressable, ScrollView, StyleSheet, useWindowDimensions, View} from 'react-native'
import Animated from 'react-native-reanimated'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {useModalPresentation} from '@/editors/useModalPresentation'
import {Ionicon} from '@/ui/kit/Ionicon'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {AIIcon} from '@/ui/marks/AIIcon'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useBackKey} from '@/ui/useBackKey'
import {screenAssistantCopy} from './copy'

interface ScreenAssistantPreflightProps {
  visible: boolean
  /** Set if this device can't share its screen. */
  unavailable: boolean
  onClose: () => void
  onStart: () => void
}

/** Explains what the assistant does and which data it sends, before screen sharing starts. */
export function ScreenAssistantPreflight({
  visible,
  unavailable,
  onClose,
  onStart,
}: ScreenAssistantPreflightProps) {
  const styles = useThemedStyles(preflightStyles)
  const colors = useColors()
  const {height} = useWindowDimensions()
  const {bottom} = useSafeAreaInsets()
  const {shouldRender, backdropStyle, panelStyle} = useModalPresentation(visible, 28)
  useBackKey(visible, onClose)
  if (!shouldRender) return null
  const copy = screenAssistantCopy
  return (
    <View accessibilityViewIsModal testID="screen-assistant-preflight" style={styles.layer}>
      <Animated.View style={[styles.tint, backdropStyle]} />
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={copy.cancel}
        testID="screen-assistant-preflight-backdrop"
        onPress={onClose}
        style={StyleSheet.absoluteFill}
      />
      <Animated.View
        style={[
          styles.panel,
          {maxHeight: Math.min(height * 0.92, 700), paddingBottom: Math.max(bottom + 12, 20)},
          panelStyle,
        ]}
      >
        <View style={styles.handle} />
        <ScrollView
          showsVerticalScrollIndicator={false}
          keyboardShouldPersistTaps="handled"
          style={styles.body}
          contentContainerStyle={styles.content}
        >
          <View style={styles.hero}>
            <AIIcon size={56} />
            <Text accessibilityRole="header" style={styles.title}>
              {copy.title}
            </Text>
            <Text style={styles.subtitle}>{copy.subtitle}</Text>
          </View>
          <View style={[styles.card, styles.example]}>
            <Explained title={copy.exampleTitle}>{copy.example}</Explained>
          </View>
          <View style={[styles.card, styles.privacy]}>
            <Explained title={copy.privacyTitle}>{copy.privacyBody}</Explained>
          </View>
          <View style={styles.tip}>
            <Ionicon name="moon-outline" size={18} color={colors.muted} />
            <Text style={styles.tipText}>{copy.dndTip}</Text>
          </View>
          {unavailable && (
            <View
              role="alert"
              testID="screen-assistant-unavailable"
              style={[styles.card, styles.unavailable]}
            >
              <Ionicon name="alert-circle-outline" size={20} color={colors.rose} />
              <View style={styles.unavailableTexts}>
                <Explained title={copy.unavailableTitle}>{copy.unavailableMessage}</Explained>
              </View>
            </View>
          )}
          <PrimaryButton
            icon="play"
            label={copy.start}
            testID="screen-assistant-start"
            onPress={onStart}
          />
          <PrimaryButton
            variant="outline"
            label={copy.cancel}
            testID="screen-assistant-cancel"
            onPress={onClose}
          />
        </ScrollView>
      </Animated.View>
    </View>
  )
}

function Explained({title, children}: {title: string; children: ReactNode}) {
  const styles = useThemedStyles(preflightStyles)
  return (
    <>
      <Text style={styles.heading}>{title}</Text>
      <Text style={styles.text}>{children}</Text>
    </>
  )
}

const preflightStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    layer: {
      ...StyleSheet.absoluteFill,
      zIndex: 100,
      alignItems: 'center',
      justifyContent: 'flex-end',
    },
    tint: {
      ...StyleSheet.absoluteFill,
      backgroundColor: 'rgba(17, 24, 39, 0.40)',
      pointerEvents: 'none',
    },
    panel: {
      width: '100%',
      maxWidth: 560,
      borderWidth: 1,
      borderBottomWidth: 0,
      borderColor: colors.border,
      borderTopLeftRadius: 28,
      borderTopRightRadius: 28,
      backgroundColor: colors.background,
    },
    handle: {
      width: 38,
      height: 4,
      marginVertical: 10,
      borderRadius: 2,
      alignSelf: 'center',
      backgroundColor: colors.border,
    },
    body: {flexGrow: 0},
    content: {paddingHorizontal: 16, paddingTop: 6, gap: 12},
    hero: {alignItems: 'center', gap: 8},
    title: {fontSize: 20, fontWeight: '600', textAlign: 'center', color: colors.ink},
    subtitle: {fontSize: 15, lineHeight: 21, textAlign: 'center', color: colors.muted},
    card: {padding: 14, borderRadius: 16, gap: 4},
    example: {backgroundColor: colors.amberSoft},
    privacy: {borderWidth: 1, borderColor: colors.border, backgroundColor: colors.surface},
    unavailable: {flexDirection: 'row', gap: 10, backgroundColor: colors.roseSoft},
    unavailableTexts: {flex: 1, minWidth: 0, gap: 4},
    heading: {fontSize: 14, fontWeight: '600', color: colors.ink},
    text: {fontSize: 14, lineHeight: 20, color: colors.text},
    tip: {paddingHorizontal: 4, flexDirection: 'row', alignItems: 'center', gap: 10},
    tipText: {flex: 1, fontSize: 13, lineHeight: 18, color: colors.muted},
  })
