import {liveDay} from './longDay'
import {en} from './longDayWords'

liveDay(en)
