export {AuthCallbackScreen as default} from '@/shell/screens'
