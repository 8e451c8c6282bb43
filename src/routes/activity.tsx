export {ActivityScreen as default} from '@/notifications/ActivityScreen'
