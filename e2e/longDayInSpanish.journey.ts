import {liveDay} from './longDay'
import {es} from './longDayWords'

liveDay(es)
