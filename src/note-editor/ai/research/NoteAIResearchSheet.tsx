import {useState} from 'react'
import type {Note} from '@/data/types'
import {Sheet} from '@/ui/Sheet'
import {noteAiCopy} from '../copy'
import {RunningState} from '../panels'
import type {NoteAIResearchCard, NoteAIResearchLink} from './cards'
import {getLinkKey, ResearchSourcesList} from './ResearchSourcesList'
import {useResearch} from './useResearch'

interface NoteAIResearchSheetProps {
  note: Pick<Note, 'id'>
  visible: boolean
  runToken?: number
  /** Saves and syncs the latest edits, because AI reads the service's version of the note. */
  sendNote: () => Promise<unknown>
  onClose: () => void
  /** Resolves with true once the card is in the note. */
  onAddResearchCard: (card: NoteAIResearchCard) => Promise<boolean>
  onAddResearchLink: (card: NoteAIResearchCard, link: NoteAIResearchLink) => Promise<boolean>
}

const SNAP_POINTS = ['72%']

/** Shows links and context that AI has found for a note. The user can insert them. */
export function NoteAIResearchSheet({
  note,
  visible,
  runToken,
  sendNote,
  onClose,
  onAddResearchCard,
  onAddResearchLink,
}: NoteAIResearchSheetProps) {
  const {isRunning, cards, errorText, search} = useResearch({
    noteId: note.id,
    visible,
    runToken,
    sendNote,
  })
  const [addedIds, setAddedIds] = useState<ReadonlySet<string>>(new Set())
  const add = async (key: string, added: Promise<boolean>) => {
    if (await added) setAddedIds(known => new Set(known).add(key))
  }
  return (
    <Sheet
      visible={visible}
      title={noteAiCopy.researchTitle}
      snapPoints={SNAP_POINTS}
      contentPaddingBottom="compact"
      fixedHeader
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
          onAddCard={card => void add(card.id, onAddResearchCard(card))}
          onAddLink={(card, link) =>
            void add(getLinkKey(card, link), onAddResearchLink(card, link))
          }
        />
      )}
    </Sheet>
  )
}
