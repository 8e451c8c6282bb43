/*
 * Shows titles, a section header, a card with pills, the sign-in banner and empty states, all in
 * the current theme. The content is fixed and the actions do nothing, so the section keeps no
 * state of its own. The banner alone depends on the session, and it gets an altered copy of it.
 */
import {StyleSheet, View} from 'react-native'
import {AuthBanner} from '@/auth/AuthBanner'
import {AuthContext, useAuth} from '@/auth/AuthProvider'
import {Card} from '@/ui/kit/Card'
import {EmptyState} from '@/ui/kit/EmptyState'
import {Pill, type PillTone} from '@/ui/kit/Pill'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {ScriptTitle} from '@/ui/kit/ScriptTitle'
import {SectionHeader} from '@/ui/kit/SectionHeader'
import {UnderlinedTitle} from '@/ui/kit/UnderlinedTitle'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'

/**
 * One pill is drawn for each tone, with the tone's name as its label. The extra pill after them
 * passes neither tone nor icon, to show the defaults.
 */
const TONES: PillTone[] = ['neutral', 'blue', 'green', 'amber', 'rose', 'violet']

export function CardsSection() {
  const colors = useColors()
  // Spread into a nested AuthContext with isAuthenticated set to false, so the banner sees a
  // signed-out session even while the user is signed in. Components outside that context keep the
  // real value.
  const session = useAuth()
  return (
    <View>
      <ScriptTitle style={[styles.script, {color: colors.ink}]}>Сегодня, 22 декабря</ScriptTitle>
      <View style={styles.row}>
        <UnderlinedTitle>Календарь</UnderlinedTitle>
      </View>
      <SectionHeader
        title="Section"
        caption="With a caption and an action"
        action={<PrimaryButton small variant="soft" label="All" onPress={() => {}} />}
      />
      <Card>
        <Text style={{color: colors.text}}>A card holds what belongs together.</Text>
        <View style={styles.pills}>
          {TONES.map(tone => (
            <Pill key={tone} tone={tone} label={tone} icon="ellipse" />
          ))}
          <Pill label="no icon" />
        </View>
      </Card>
      <AuthContext value={{...session, isAuthenticated: false}}>
        <AuthBanner />
      </AuthContext>
      <EmptyState title="Only a title" />
      <EmptyState
        icon="calendar-blank-outline"
        title="Nothing planned"
        text="What you add to the calendar shows up here."
        action={<PrimaryButton label="New event" icon="add" onPress={() => {}} />}
      />
    </View>
  )
}

/**
 * The line height exceeds the font size by 8, which leaves room for the script's tall strokes.
 */
const styles = StyleSheet.create({
  script: {fontFamily: 'CaveatRegular', fontSize: 46, lineHeight: 54},
  row: {flexDirection: 'row'},
  pills: {flexDirection: 'row', flexWrap: 'wrap', gap: 6, marginTop: 12},
})
