export {AuthScreen as default} from '@/auth/screens/AuthScreen'
