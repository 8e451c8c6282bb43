export {CalendarRoute as default} from '@/calendar/CalendarRoute'
