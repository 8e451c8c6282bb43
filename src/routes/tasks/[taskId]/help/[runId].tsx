export {TaskHelpRunRoute as default} from '@/agents/TaskHelpRunRoute'
