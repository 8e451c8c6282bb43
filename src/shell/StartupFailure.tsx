/*
 * Shows an error on a scrollable screen: a translated heading, then the message, then the stack
 * when there is one. The message and stack can be selected, so a user can copy them out.
 */
import {ScrollView, StatusBar, StyleSheet, useColorScheme} from 'react-native'
import {i18n} from '@/i18n/i18n'
import {palettes} from '@/ui/theme/palettes'
import {Text} from '@/ui/Text'

/** Rendered outside the theme provider, so it uses the device's colour scheme instead of the user's. */
export function StartupFailure({error}: {error: unknown}) {
  // The device may report no preference; anything but 'dark' gets the light palette.
  const colors = palettes[useColorScheme() === 'dark' ? 'dark' : 'light']
  const stack = error instanceof Error ? error.stack : undefined
  // An Error with an empty message falls back to String(error), which gives its name, such as
  // 'Error'. A thrown string 'boom' is shown as it is.
  const message = (error instanceof Error && error.message) || String(error)
  return (
    <ScrollView
      style={{flex: 1, backgroundColor: colors.background}}
      contentContainerStyle={styles.content}
    >
      <Text role="heading" style={[styles.title, {color: colors.ink}]}>
        {i18n.t('common.startupFailed')}
      </Text>
      <Text selectable style={[styles.message, {color: colors.rose}]}>
        {message}
      </Text>
      {stack ? (
        <Text selectable style={[styles.stack, {color: colors.muted}]}>
          {stack}
        </Text>
      ) : null}
    </ScrollView>
  )
}

/**
 * The content grows to the screen's height, so a short message is centred while a long stack still
 * scrolls. StatusBar.currentHeight is null on iOS, where the top padding stays 20.
 */
const styles = StyleSheet.create({
  content: {
    flexGrow: 1,
    justifyContent: 'center',
    padding: 20,
    // The safe area provider isn't mounted here.
    paddingTop: 20 + (StatusBar.currentHeight ?? 0),
  },
  title: {fontSize: 22, fontWeight: '600', marginBottom: 12},
  message: {fontSize: 15, lineHeight: 21, fontWeight: '600'},
  stack: {fontSize: 11, lineHeight: 16, marginTop: 18},
})
