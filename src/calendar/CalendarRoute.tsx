import {CalendarScreen} from './CalendarScreen'

export const CalendarRoute = () => <CalendarScreen />
