import {liveDay} from './longDay'
import {ru} from './longDayWords'

liveDay(ru)
