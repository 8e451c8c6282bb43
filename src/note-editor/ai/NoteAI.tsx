import {ActivityIndicator, StyleSheet, View} from 'react-native'
import type {Note} from '@/data/types'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {lazyComponent} from '@/ui/lazyComponent'
import {noteEditorCopy} from '../copy'
import {NoteAIAction} from './actions'
import {NoteAIPopover} from './NoteAIPopover'
import {createNoteAIResearchCardContent, createNoteAIResearchLinkContent} from './research/content'
import type {NoteAIModel} from './useNoteAI'

const NoteAITasksSheet = lazyComponent(() => import('./tasks/NoteAITasksSheet'), 'NoteAITasksSheet')
const NoteAIResearchSheet = lazyComponent(
  () => import('./research/NoteAIResearchSheet'),
  'NoteAIResearchSheet',
)
const NoteAIChatSheet = lazyComponent(() => import('./chat/NoteAIChatSheet'), 'NoteAIChatSheet')

/** The AI menu of an open note and the sheets that it opens. */
export function NoteAI({note, model}: {note: Note; model: NoteAIModel}) {
  const {open, close, runs, append} = model
  return (
    <>
      <NoteAIPopover
        visible={open === 'menu'}
        hasNoteContent={model.hasContent}
        busyAction={model.isOrganizing ? NoteAIAction.Organize : null}
        onClose={() => close('menu')}
        onSelectAction={model.choose}
        onOpenNotesAISearch={model.searchNotes}
      />
      <NoteAITasksSheet
        visible={open === NoteAIAction.ExtractTasks}
        note={note}
        runToken={runs.extractTasks}
        sendNote={model.sendLatest}
        onClose={() => close(NoteAIAction.ExtractTasks)}
      />
      <NoteAIResearchSheet
        visible={open === NoteAIAction.Research}
        note={note}
        runToken={runs.research}
        sendNote={model.sendLatest}
        onClose={() => close(NoteAIAction.Research)}
        onAddResearchCard={card => append(createNoteAIResearchCardContent(card))}
        onAddResearchLink={(card, link) => append(createNoteAIResearchLinkContent(card, link))}
      />
      <NoteAIChatSheet
        visible={open === NoteAIAction.Chat}
        note={note}
        onClose={() => close(NoteAIAction.Chat)}
      />
    </>
  )
}

/** Covers the open note while AI rewrites it. */
export function NoteAIOrganizeLoader() {
  const themed = useThemedStyles(loaderStyles)
  const {amber} = useColors()
  return (
    <View role="status" style={themed.cover}>
      <View style={themed.card}>
        <ActivityIndicator size="small" color={amber} />
        <Text style={themed.text}>{noteEditorCopy.organizing}</Text>
      </View>
    </View>
  )
}

const loaderStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    cover: {
      ...StyleSheet.absoluteFill,
      alignItems: 'center',
      justifyContent: 'center',
      padding: 24,
      // Semi-transparent, so that the text stays visible.
      backgroundColor: `${colors.background}b3`,
    },
    card: {
      minHeight: 60,
      paddingHorizontal: 20,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    text: {flexShrink: 1, fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
  })
