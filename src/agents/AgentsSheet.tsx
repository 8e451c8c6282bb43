import {useRef} from 'react'
import type {AiAgent} from '@/data/types'
import {BottomSheet, type BottomSheetHandle} from '@/ui/BottomSheet'
import {AgentsPanel, useAgentsSheetHeight} from './AgentsPanel'
import {agentsCopy} from './copy'

interface AgentsSheetProps {
  visible: boolean
  /** ID of the agent whose row is highlighted for a moment. */
  highlightedId: string | null
  onClose: () => void
  onCreate: () => void
  onOpenAgent: (agent: AiAgent) => void
}

export function AgentsSheet({visible, onClose, ...panel}: AgentsSheetProps) {
  const sheet = useRef<BottomSheetHandle>(null)
  const height = useAgentsSheetHeight()
  return (
    <BottomSheet
      ref={sheet}
      visible={visible}
      title={agentsCopy.title}
      snapPoints={[height]}
      onClose={onClose}
    >
      <AgentsPanel {...panel} presentation="sheet" onClose={() => sheet.current?.close()} />
    </BottomSheet>
  )
}
