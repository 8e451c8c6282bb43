export {CalendarRoute as default} from '@/shell/screens'
