/*
 * Runs the shared `testLongDay` journey with the `en` words and `hasOtherReplies`.
 */
import {testLongDay} from './longDay'
import {en} from './longDayWords'

testLongDay(en, {hasOtherReplies: true})
