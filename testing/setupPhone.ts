// Tests read the same dates wherever they run.
process.env.TZ = 'Europe/Berlin'
