export {AIScreen as default} from '@/assistant/AIScreen'
