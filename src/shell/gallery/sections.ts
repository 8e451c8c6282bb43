import type {ComponentType} from 'react'
import {ButtonsSection} from './ButtonsSection'
import {CardsSection} from './CardsSection'
import {ColorsSection} from './ColorsSection'
import {ConsentSection} from './ConsentSection'
import {EditorFieldsSection} from './EditorFieldsSection'
import {FieldsSection} from './FieldsSection'
import {MarksSection} from './MarksSection'
import {PickersSection} from './PickersSection'
import {ScreenAssistantSection} from './ScreenAssistantSection'
import {SheetsSection} from './SheetsSection'
import {TaskRowSection} from './TaskRowSection'
import {TasksSection} from './TasksSection'
import {VersionsSection} from './VersionsSection'

/** Whoever adds a shared component adds its section here. */
export const gallerySections: {title: string; Section: ComponentType}[] = [
  {title: 'Colours', Section: ColorsSection},
  {title: 'Buttons', Section: ButtonsSection},
  {title: 'Cards and labels', Section: CardsSection},
  {title: 'Fields', Section: FieldsSection},
  {title: 'Sheets', Section: SheetsSection},
  {title: 'Pickers', Section: PickersSection},
  {title: 'Fields of an editor', Section: EditorFieldsSection},
  {title: 'Consent', Section: ConsentSection},
  {title: 'Sharing the screen with AI', Section: ScreenAssistantSection},
  {title: 'Rows and tasks', Section: TasksSection},
  {title: 'Parts of a task row', Section: TaskRowSection},
  {title: 'Two versions, and a delete', Section: VersionsSection},
  {title: 'Marks and loaders', Section: MarksSection},
]
