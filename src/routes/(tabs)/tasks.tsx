export {TasksScreen as default} from '@/shell/screens'
