export {PublicBookingRoute as default} from '@/meetings/PublicBookingRoute'
