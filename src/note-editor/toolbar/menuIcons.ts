import type {LucideIcon} from 'lucide-react-native'
import Bold from 'lucide-react-native/icons/bold'
import Code from 'lucide-react-native/icons/code'
import FileAudio from 'lucide-react-native/icons/file-audio'
import FileVideo from 'lucide-react-native/icons/file-video'
import Heading1 from 'lucide-react-native/icons/heading-1'
import Heading2 from 'lucide-react-native/icons/heading-2'
import Heading3 from 'lucide-react-native/icons/heading-3'
import Heading4 from 'lucide-react-native/icons/heading-4'
import Image from 'lucide-react-native/icons/image'
import Italic from 'lucide-react-native/icons/italic'
import Link from 'lucide-react-native/icons/link'
import List from 'lucide-react-native/icons/list'
import ListOrdered from 'lucide-react-native/icons/list-ordered'
import ListTodo from 'lucide-react-native/icons/list-todo'
import Pilcrow from 'lucide-react-native/icons/pilcrow'
import Strikethrough from 'lucide-react-native/icons/strikethrough'
import TextQuote from 'lucide-react-native/icons/text-quote'
import type {MenuIcon} from './menus'

export const MENU_ICONS: Readonly<Record<MenuIcon, LucideIcon>> = {
  paragraph: Pilcrow,
  heading1: Heading1,
  heading2: Heading2,
  heading3: Heading3,
  heading4: Heading4,
  bulletList: List,
  orderedList: ListOrdered,
  taskList: ListTodo,
  quote: TextQuote,
  link: Link,
  image: Image,
  audio: FileAudio,
  video: FileVideo,
  bold: Bold,
  italic: Italic,
  strike: Strikethrough,
  code: Code,
}
