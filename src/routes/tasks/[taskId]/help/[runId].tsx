export {TaskHelpRunRoute as default} from '@/agents/taskHelp/TaskHelpRunRoute'
