/*
 * Shows a button for each named sheet setup and keeps a sheet mounted for each one, so that the
 * setups can be tried one at a time. The pressed name goes into the single `open` state, and a
 * sheet is visible while its own name equals that state, so opening one name hides another. A
 * sheet's close callback logs a line and clears the state, and its dismissal callback logs a
 * second line. The button inside a bottom sheet clears the state directly, without going through
 * `close`.
 */
import {BottomSheetScrollView, BottomSheetView} from '@gorhom/bottom-sheet'
import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {showAlert} from '@/platform/alerts'
import {BottomSheet, type BottomSheetProps} from '@/ui/BottomSheet'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {Field} from '@/ui/kit/Field'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Sheet, type SheetProps} from '@/ui/Sheet'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'

/**
 * The left-out props belong to the section, which drives visibility itself. A variant is spread
 * after the section's own props, so whatever it does set, a title or a footer for instance, wins
 * over the shared value.
 */
type Variant<Props> = Partial<Omit<Props, 'visible' | 'onClose' | 'ref'>>

/**
 * A key serves as button label, sheet title, React key and the value held in `open`. It must
 * therefore be unique across both tables: a name used in both would open two sheets with one
 * press.
 */
const SHEETS: Record<string, Variant<SheetProps>> = {
  'Plain sheet': {},
  'Compact, swipe to close': {swipeToClose: true, contentPaddingBottom: 'compact'},
  'Fixed header, filled to 72%': {fixedHeader: true, fillSnapPoint: true, snapPoints: ['72%']},
  'Without header': {showHeader: false, snapPoints: ['50%']},
  "With the platform's fade": {animatedPresentation: false},
}

const BOTTOM_SHEETS: Record<string, Variant<BottomSheetProps>> = {
  'Draggable, as tall as its content': {},
  'Draggable, 52% and 92%': {snapPoints: ['52%', '92%']},
  Locked: {snapPoints: ['40%'], locked: true},
}

export function SheetsSection() {
  // Undefined means that no sheet is open.
  const [open, setOpen] = useState<string>()
  const [log, setLog] = useState<string[]>([])
  // Keeps the last five lines and adds the new one, so the log never grows beyond six. The updater
  // form lets two notes made before the next render both land.
  const note = (line: string) => setLog(lines => [...lines.slice(-5), line])
  const colors = useColors()
  const close = (name: string) => {
    note(`${name}: closed by the user`)
    setOpen(undefined)
  }
  return (
    <View style={styles.section}>
      {[...Object.keys(SHEETS), ...Object.keys(BOTTOM_SHEETS)].map(name => (
        <PrimaryButton key={name} variant="soft" label={name} onPress={() => setOpen(name)} />
      ))}
      {log.map((line, at) => (
        <Text key={at} style={{color: colors.muted}}>
          {line}
        </Text>
      ))}

      {Object.entries(SHEETS).map(([name, props]) => (
        <Sheet
          key={name}
          title={name}
          visible={open === name}
          onClose={() => close(name)}
          onDismiss={() => note(`${name}: gone`)}
          footer={<PrimaryButton label="Footer" onPress={() => showAlert('Above the sheet')} />}
          {...props}
        >
          <Field label="Raised by the keyboard" placeholder="Type here" />
          <Filler />
        </Sheet>
      ))}
      {Object.entries(BOTTOM_SHEETS).map(([name, props]) => {
        // With snap points the height is fixed, so the content has to scroll inside it; the 40%
        // variant is such a case. Without them the sheet takes its height from the content, which
        // needs the plain view that the library measures.
        const Body = props.snapPoints ? BottomSheetScrollView : BottomSheetView
        return (
          <BottomSheet
            key={name}
            title={name}
            visible={open === name}
            onClose={() => close(name)}
            onDismissed={() => note(`${name}: gone`)}
            {...props}
          >
            <Body style={styles.body}>
              <BottomSheetTextInput
                accessibilityLabel={name}
                placeholder="Type here"
                placeholderTextColor={colors.faint}
                style={[styles.input, {color: colors.ink, borderColor: colors.border}]}
              />
              <Filler />
              <View style={styles.section}>
                <PrimaryButton
                  label="Alert"
                  variant="soft"
                  onPress={() => showAlert('Above the sheet')}
                />
                <PrimaryButton label="Hide by its owner" onPress={() => setOpen(undefined)} />
              </View>
            </Body>
          </BottomSheet>
        )
      })}
    </View>
  )
}

/**
 * Six rows with 12 points of padding above and below take at least 144 points before any text,
 * which gives the sheets something to scroll or to measure.
 */
function Filler() {
  const colors = useColors()
  return ['One', 'Two', 'Three', 'Four', 'Five', 'Six'].map(line => (
    <Text key={line} style={[styles.line, {color: colors.text}]}>
      {line}
    </Text>
  ))
}

const styles = StyleSheet.create({
  section: {gap: 8},
  body: {paddingHorizontal: 16, paddingBottom: 24},
  input: {minHeight: 46, paddingHorizontal: 13, borderWidth: 1, borderRadius: 13},
  line: {paddingVertical: 12},
})
