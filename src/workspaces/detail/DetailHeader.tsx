import ArrowLeft from 'lucide-react-native/icons/arrow-left'
import Calendar from 'lucide-react-native/icons/calendar'
import CircleCheck from 'lucide-react-native/icons/circle-check'
import Ellipsis from 'lucide-react-native/icons/ellipsis'
import FileText from 'lucide-react-native/icons/file-text'
import Pencil from 'lucide-react-native/icons/pencil'
import Route from 'lucide-react-native/icons/route'
import Share2 from 'lucide-react-native/icons/share-2'
import Trash2 from 'lucide-react-native/icons/trash-2'
import {Pressable, StyleSheet, View} from 'react-native'
import type {Workspace, WorkspaceType} from '@/data/types'
import {IconButton} from '@/ui/kit/IconButton'
import {labeledGroupProps} from '@/ui/labeledGroupProps'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {normalizeHexColor} from '@/ui/theme/hexColors'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useTheme, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AnimatedWorkspaceTabs} from '../AnimatedWorkspaceTabs'
import {getWorkspaceCardTone} from '../cardTone'
import {workspacesCopy} from '../copy'
import {WORKSPACE_DETAIL_TABS, type WorkspaceDetailTab} from './detailRows'
import {MenuRow, useDropDown} from './DropDown'
import {ProjectTypeMenu} from './ProjectTypeMenu'

interface DetailHeaderProps {
  workspace: Workspace
  tab: WorkspaceDetailTab
  onSelectTab: (tab: WorkspaceDetailTab) => void
  onBack: () => void
  onShare: () => void
  onEdit: () => void
  onDelete: () => void
  /** Resolves with whether the change was saved. */
  onChooseType: (type: WorkspaceType) => Promise<boolean>
}

const TAB_ICONS = {roadmap: Route, tasks: CircleCheck, calendar: Calendar, notes: FileText}

/** Header of an open workspace: actions, name, goal, type and tabs. */
export function DetailHeader({
  workspace,
  tab,
  onSelectTab,
  onBack,
  onShare,
  onEdit,
  onDelete,
  onChooseType,
}: DetailHeaderProps) {
  const themed = useThemedStyles(headerStyles)
  const {colors, mode} = useTheme()
  const tone = getWorkspaceCardTone(workspace, colors, mode === 'dark')
  return (
    // Labelled, because two of its tabs have the same names as tabs of the app.
    <View {...labeledGroupProps(workspace.name)} style={styles.top}>
      <View style={styles.row}>
        <Pressable
          accessibilityRole="button"
          hitSlop={8}
          onPress={onBack}
          style={({pressed}) => [styles.back, pressed && styles.pressed]}
        >
          <ArrowLeft size={20} color={colors.ink} />
          <Text style={themed.backLabel}>{workspacesCopy.detail.back}</Text>
        </Pressable>
        <IconButton
          round
          icon={Share2}
          accessibilityLabel={workspacesCopy.detail.share}
          onPress={onShare}
        />
        <MoreMenu onEdit={onEdit} onDelete={onDelete} />
      </View>
      <View
        style={[
          styles.card,
          {backgroundColor: tone.background, borderColor: normalizeHexColor(tone.border)},
        ]}
      >
        <TruncatedText
          accessibilityRole="header"
          numberOfLines={2}
          style={[styles.name, {color: tone.text}]}
        >
          {workspace.name}
        </TruncatedText>
        {workspace.goal ? (
          <TruncatedText numberOfLines={2} style={[styles.goal, {color: tone.muted}]}>
            {workspace.goal}
          </TruncatedText>
        ) : null}
      </View>
      <ProjectTypeMenu type={workspace.type} onChoose={onChooseType} />
      <AnimatedWorkspaceTabs
        value={tab}
        options={WORKSPACE_DETAIL_TABS.map(value => ({
          value,
          label: workspacesCopy.tabs[value],
          icon: TAB_ICONS[value],
        }))}
        onChange={onSelectTab}
      />
    </View>
  )
}

interface MoreMenuProps {
  onEdit: () => void
  onDelete: () => void
}

function MoreMenu({onEdit, onDelete}: MoreMenuProps) {
  const {rose} = useColors()
  const {more, edit, delete: remove} = workspacesCopy.detail
  const menu = useDropDown(more)
  return (
    <>
      <IconButton
        round
        ref={menu.trigger}
        icon={Ellipsis}
        accessibilityLabel={more}
        onPress={menu.open}
      />
      {menu.render(
        <>
          <MenuRow Icon={Pencil} label={edit} onPress={menu.closeAnd(onEdit)} />
          <MenuRow Icon={Trash2} label={remove} color={rose} onPress={menu.closeAnd(onDelete)} />
        </>,
      )}
    </>
  )
}

const styles = StyleSheet.create({
  top: {paddingTop: 6, paddingBottom: 14, gap: 12, zIndex: 1},
  row: {flexDirection: 'row', alignItems: 'center', gap: 8},
  back: {flex: 1, minHeight: 40, flexDirection: 'row', alignItems: 'center', gap: 8},
  card: {paddingHorizontal: 16, paddingVertical: 14, borderRadius: 18, borderWidth: 1},
  name: {fontSize: 22, lineHeight: 28, fontWeight: '600'},
  goal: {marginTop: 4, fontSize: 14, lineHeight: 20},
  pressed: {opacity: 0.72},
})

const headerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    backLabel: {
      fontSize: 13,
      fontWeight: '600',
      letterSpacing: 0.3,
      textTransform: 'uppercase',
      color: colors.ink,
    },
  })
