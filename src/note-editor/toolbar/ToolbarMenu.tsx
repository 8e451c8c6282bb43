import {ScrollView, StyleSheet, View} from 'react-native'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useModalFocus} from '@/ui/useModalFocus'
import type {EditorState} from '../kit/messages'
import type {EditorHandle} from '../kit/types'
import {ToolbarMenuItem} from './buttons'
import {MENU_ICONS} from './menuIcons'
import {getMenuItems, type MenuFlow, type MenuName} from './menus'
import {LinkPanel, panelStyles} from './panels'

interface ToolbarMenuProps {
  name: MenuName
  editor: EditorHandle
  state: EditorState
  /** Whether the link panel replaces the menu's items. */
  isLinkShown: boolean
  /** Progress texts of actions that are already running. */
  steps: Partial<Record<MenuFlow, string>>
  onFlow: (flow: MenuFlow) => void
  onClose: () => void
}

/** One of the toolbar's menus. It receives the keyboard focus when it opens. */
export function ToolbarMenu({
  name,
  editor,
  state,
  isLinkShown,
  steps,
  onFlow,
  onClose,
}: ToolbarMenuProps) {
  const themed = useThemedStyles(panelStyles)
  const {ink} = useColors()
  const panel = useModalFocus()
  return (
    <View ref={panel} tabIndex={-1} role="group" style={[themed.panel, styles.menu]}>
      {isLinkShown ? (
        <LinkPanel
          address={state.activeLink ?? ''}
          onSet={address => {
            editor.setLink(address)
            onClose()
          }}
        />
      ) : (
        <ScrollView keyboardShouldPersistTaps="always" bounces={false}>
          {getMenuItems(name, state).map(({label, icon, isActive, run}) => {
            const Icon = MENU_ICONS[icon]
            const step = typeof run === 'string' && steps[run]
            return (
              <ToolbarMenuItem
                key={label}
                label={step || label}
                icon={<Icon size={18} color={ink} />}
                active={isActive}
                isBusy={!!step}
                onPress={() => {
                  if (typeof run === 'string') return onFlow(run)
                  run(editor)
                  onClose()
                }}
              />
            )
          })}
        </ScrollView>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  menu: {
    alignSelf: 'center',
    width: 264,
    maxWidth: '100%',
    // Shrinks if there is too little space above the keyboard.
    flexShrink: 1,
    marginTop: 8,
    marginBottom: 6,
    padding: 6,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
})
