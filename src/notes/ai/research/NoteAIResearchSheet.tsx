/*
 * Shows the outcome of a research run for one note and passes chosen cards and links to the
 * caller. useResearch owns the search and its results; this component only remembers what was
 * added, so that the list can mark it.
 */
import {useState} from 'react'
import type {Note} from '@/data/types'
import {Sheet} from '@/ui/Sheet'
import {noteAiCopy} from '../copy'
import {RunningState} from '../panels'
import type {NoteAIResearchCard, NoteAIResearchLink} from './cards'
import {linkKey, ResearchSourcesList} from './ResearchSourcesList'
import {useResearch} from './useResearch'

interface NoteAIResearchSheetProps {
  note: Pick<Note, 'id'>
  visible: boolean
  runToken?: number
  onClose: () => void
  onAddResearchCard: (card: NoteAIResearchCard) => void
  onAddResearchLink: (card: NoteAIResearchCard, link: NoteAIResearchLink) => void
}

const SNAP_POINTS = ['72%']

/** Finds links and context for a note, which can be put into it. */
export function NoteAIResearchSheet({
  note,
  visible,
  runToken,
  onClose,
  onAddResearchCard,
  onAddResearchLink,
}: NoteAIResearchSheetProps) {
  const {isRunning, cards, errorText, search} = useResearch({noteId: note.id, visible, runToken})
  const [addedIds, setAddedIds] = useState<ReadonlySet<string>>(new Set())
  // Builds a new Set because React skips the update if the same object comes back. Card IDs and
  // link keys share this one set.
  const mark = (key: string) => setAddedIds(known => new Set(known).add(key))
  // The list is unmounted while a search runs, but the marks are kept in the sheet's own state and
  // so outlast a search for more.
  return (
    <Sheet
      visible={visible}
      title={noteAiCopy.researchTitle}
      snapPoints={SNAP_POINTS}
      contentPaddingBottom="compact"
      onClose={onClose}
    >
      {isRunning ? (
        <RunningState text={noteAiCopy.searchingSources} />
      ) : (
        <ResearchSourcesList
          addedIds={addedIds}
          cards={cards}
          errorText={errorText}
          onFindMore={() => void search()}
          onAddCard={card => {
            // The caller is told first, so if it throws, the card isn't marked as added.
            onAddResearchCard(card)
            mark(card.id)
          }}
          onAddLink={(card, link) => {
            onAddResearchLink(card, link)
            mark(linkKey(card, link))
          }}
        />
      )}
    </Sheet>
  )
}
