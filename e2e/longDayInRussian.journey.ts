/*
 * Runs the shared `testLongDay` journey with the `ru` words and default options.
 */
import {testLongDay} from './longDay'
import {ru} from './longDayWords'

testLongDay(ru)
