import type {Server} from 'node:http'

/** Starts listening. If the port can't be used, prints how to fix that and ends the process. */
export function listen(server: Server, port: number, host: string, setting: string) {
  if (!(Number.isInteger(port) && port > 0 && port < 65_536)) {
    console.error(`${setting} has to be a number between 1 and 65535.`)
    process.exit(1)
  }
  return new Promise<void>(done => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      console.error(
        error.code === 'EADDRINUSE'
          ? `Port ${port} is taken. End the program that uses it, or choose another one with ${setting}.`
          : `Port ${port} on ${host} can’t be used (${error.code ?? error.message}).`,
      )
      process.exit(1)
    })
    server.listen(port, host, done)
  })
}
