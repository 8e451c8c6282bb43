export {AuthScreen as default} from '@/shell/screens'
