export {AuthCallbackScreen as default} from '@/auth/screens/AuthCallbackScreen'
