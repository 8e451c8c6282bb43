/** A refusal that the client is meant to read. */
export class ServiceFailure extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly code?: string,
  ) {
    super(message)
    this.name = 'ServiceFailure'
  }
}

export const failure = (status: number, message: string, code?: string) =>
  new ServiceFailure(status, message, code)

/** The client never hears an answer, whether or not the request was carried out. */
export class ConnectionLost extends Error {
  constructor(
    /** How long the client hangs before it notices. */
    readonly delayMs = 0,
  ) {
    super('The connection was lost')
    this.name = 'ConnectionLost'
  }
}
