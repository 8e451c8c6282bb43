import Layers from 'lucide-react-native/icons/layers'
import Link from 'lucide-react-native/icons/link'
import ListChecks from 'lucide-react-native/icons/list-checks'
import MessageCircle from 'lucide-react-native/icons/message-circle'
import Search from 'lucide-react-native/icons/search'
import {AiAction, AiMenu} from '@/ui/AiMenu'
import {NoteAIAction} from './actions'
import {noteAiCopy} from './copy'

interface NoteAIPopoverProps {
  visible: boolean
  /** Whether the note has content. Without it the actions are disabled. */
  hasNoteContent: boolean
  busyAction?: NoteAIAction | null
  onClose: () => void
  onSelectAction: (action: NoteAIAction) => void
  /** If undefined, the menu doesn't offer to search all notes. */
  onOpenNotesAISearch?: () => void
}

const ACTIONS = [
  {id: NoteAIAction.Organize, name: 'organize', icon: Layers},
  {id: NoteAIAction.ExtractTasks, name: 'tasks', icon: ListChecks},
  {id: NoteAIAction.Research, name: 'research', icon: Link},
  {id: NoteAIAction.Chat, name: 'ask', icon: MessageCircle},
] as const

const DISABLED_OPACITY = 0.55

/** The menu of AI actions for the open note. */
export function NoteAIPopover({
  visible,
  hasNoteContent,
  busyAction = null,
  onClose,
  onSelectAction,
  onOpenNotesAISearch,
}: NoteAIPopoverProps) {
  const choose = (run: () => void) => () => {
    run()
    onClose()
  }
  if (!visible) return null
  return (
    <AiMenu visible closeLabel={noteAiCopy.closeMenu} bottom={92} onClose={onClose}>
      {ACTIONS.map(({id, name, icon}) => (
        <AiAction
          key={id}
          title={noteAiCopy[`${name}Title`]}
          description={
            hasNoteContent ? noteAiCopy[`${name}Description`] : noteAiCopy.disabledDescription
          }
          icon={icon}
          isBusy={id === busyAction}
          disabled={busyAction !== null || !hasNoteContent}
          disabledOpacity={DISABLED_OPACITY}
          onPress={choose(() => onSelectAction(id))}
        />
      ))}
      {onOpenNotesAISearch && (
        <AiAction
          title={noteAiCopy.searchTitle}
          description={noteAiCopy.searchDescription}
          icon={Search}
          disabled={busyAction !== null}
          disabledOpacity={DISABLED_OPACITY}
          onPress={choose(onOpenNotesAISearch)}
        />
      )}
    </AiMenu>
  )
}
