export {PublicBookingRoute as default} from '@/shell/screens'
