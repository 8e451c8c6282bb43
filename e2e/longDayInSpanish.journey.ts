/*
 * Runs the shared `testLongDay` journey with the `es` words and default options.
 */
import {testLongDay} from './longDay'
import {es} from './longDayWords'

testLongDay(es)
