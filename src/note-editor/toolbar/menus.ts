import {miscCopy} from '@/i18n/miscCopy'
import type {EditorState} from '../kit/messages'
import type {EditorHandle} from '../kit/types'

/** Items of the toolbar's menus, and whether they are active at the cursor. */

export type MenuName = 'heading' | 'list' | 'insert' | 'format'

export type MenuIcon =
  | 'paragraph'
  | 'heading1'
  | 'heading2'
  | 'heading3'
  | 'heading4'
  | 'bulletList'
  | 'orderedList'
  | 'taskList'
  | 'quote'
  | 'link'
  | 'image'
  | 'audio'
  | 'video'
  | 'bold'
  | 'italic'
  | 'strike'
  | 'code'

/** Actions that the toolbar runs itself, because they need further input. */
export type MenuFlow = 'link' | 'image' | 'audio' | 'video'

interface MenuItem {
  label: string
  icon: MenuIcon
  /** Whether the format is active at the cursor; undefined for items that aren't a format. */
  isActive?: boolean
  run: ((editor: EditorHandle) => void) | MenuFlow
}

export const isMenuActive: Record<MenuName, (state: EditorState) => boolean> = {
  heading: ({headingLevel}) => headingLevel !== undefined,
  list: state => state.isBulletListActive || state.isOrderedListActive || state.isTaskListActive,
  insert: state => state.isBlockquoteActive || state.isLinkActive,
  format: state =>
    state.isBoldActive || state.isItalicActive || state.isStrikeActive || state.isCodeActive,
}

/** Removes one block format, beginning with the innermost. */
function makeParagraph(state: EditorState, editor: EditorHandle) {
  if (state.headingLevel !== undefined) editor.toggleHeading(state.headingLevel)
  else if (state.isBulletListActive) editor.toggleBulletList()
  else if (state.isOrderedListActive) editor.toggleOrderedList()
  else if (state.isTaskListActive) editor.toggleTaskList()
  else if (state.isBlockquoteActive) editor.toggleBlockquote()
}

const HEADINGS = [1, 2, 3, 4] as const

export function getMenuItems(menu: MenuName, state: EditorState): MenuItem[] {
  const {checklist, link, quote, image, audioFile, videoFile} = miscCopy.blocks
  const item = (
    label: string,
    icon: MenuIcon,
    isActive: boolean | undefined,
    run: MenuItem['run'],
  ): MenuItem => ({label, icon, isActive, run})
  const taskList = (label: string) =>
    item(label, 'taskList', state.isTaskListActive, editor => editor.toggleTaskList())
  const blockquote = (label: string) =>
    item(label, 'quote', state.isBlockquoteActive, editor => editor.toggleBlockquote())

  switch (menu) {
    case 'heading': {
      const isPlain =
        !isMenuActive.heading(state) && !isMenuActive.list(state) && !state.isBlockquoteActive
      return [
        item('Paragraph', 'paragraph', isPlain, editor => makeParagraph(state, editor)),
        ...HEADINGS.map(level =>
          item(`Heading ${level}`, `heading${level}`, state.headingLevel === level, editor =>
            editor.toggleHeading(level),
          ),
        ),
      ]
    }
    case 'list':
      return [
        item('Bullet List', 'bulletList', state.isBulletListActive, editor =>
          editor.toggleBulletList(),
        ),
        item('Ordered List', 'orderedList', state.isOrderedListActive, editor =>
          editor.toggleOrderedList(),
        ),
        taskList('Task List'),
      ]
    case 'insert':
      return [
        taskList(checklist),
        item(link, 'link', state.isLinkActive, 'link'),
        blockquote(quote),
        item(image, 'image', undefined, 'image'),
        item(audioFile, 'audio', undefined, 'audio'),
        item(videoFile, 'video', undefined, 'video'),
      ]
    case 'format':
      return [
        item('Bold', 'bold', state.isBoldActive, editor => editor.toggleBold()),
        item('Italic', 'italic', state.isItalicActive, editor => editor.toggleItalic()),
        item('Strike', 'strike', state.isStrikeActive, editor => editor.toggleStrike()),
        item('Inline Code', 'code', state.isCodeActive, editor => editor.toggleCode()),
        blockquote('Quote'),
      ]
  }
}

const HAS_SCHEME = /^(https?:\/\/|mailto:|tel:)/i

/** Adds "https://" to a URL without a scheme. An empty text stays empty, which removes the link. */
export function normalizeLinkUrl(typed: string): string {
  const address = typed.trim()
  return address === '' || HAS_SCHEME.test(address) ? address : `https://${address}`
}
