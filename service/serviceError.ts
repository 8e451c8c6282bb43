import type {ServiceReply} from './types'

/** A refusal that the client is meant to read. */
export class ServiceError extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly code: string,
  ) {
    super(message)
    this.name = 'ServiceFailure'
  }
}

const usualCodes: Record<number, string> = {
  400: 'INVALID',
  401: 'SIGNED_OUT',
  403: 'FORBIDDEN',
  404: 'NOT_FOUND',
  409: 'CONFLICT',
  413: 'TOO_LARGE',
}

export const serviceError = (
  status: number,
  message: string,
  code = usualCodes[status] ?? 'REFUSED',
) => new ServiceError(status, message, code)

/** By its code a client tells a refusal of this service from one of anything on the way. */
export const toErrorReply = ({status, message, code}: ServiceError): ServiceReply => ({
  status,
  body: {message, code},
})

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
