/*
 * Checks which replies yield a start link and how it is rewritten for the app.
 */
import {getTelegramNativeStartLink, getTelegramStartLink} from './telegramBot'

/**
 * The capital T and the `%20` would reveal a link that was normalized instead of returned
 * unchanged.
 */
const LINK = 'https://T.me/tandeo_bot?start=a%20b'

test.each([
  [LINK, LINK],
  [{url: LINK}, LINK],
  [{url: '', link: LINK}, LINK],
  [undefined, null],
  [{url: 'http://t.me/tandeo_bot?start=a'}, null],
  ['https://t.me.example/tandeo_bot?start=a', null],
  ['https://t.me/?start=a', null],
  ['https://t.me/tandeo_bot?start=', null],
])('getTelegramStartLink(%j) returns %s', (reply, link) => {
  expect(getTelegramStartLink(reply)).toBe(link)
})

test("the Telegram app's link contains the bot's name and the start parameter", () => {
  // The decoded space is written as `+` by `URLSearchParams`.
  expect(getTelegramNativeStartLink(LINK)).toBe('tg://resolve?domain=tandeo_bot&start=a+b')
})
