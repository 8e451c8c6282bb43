export {AIScreen as default} from '@/shell/screens'
