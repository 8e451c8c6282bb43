import type {ServiceReply} from './types'

/** An error that is sent to the client. */
export class ServiceError extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly code: string,
  ) {
    super(message)
    this.name = 'ServiceError'
  }
}

const defaultCodes: Record<number, string> = {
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
  code = defaultCodes[status] ?? 'REFUSED',
) => new ServiceError(status, message, code)

/** Converts an error to a reply. Its `code` shows clients that the reply comes from this service, not from a proxy. */
export const toErrorReply = ({status, message, code}: ServiceError): ServiceReply => ({
  status,
  body: {message, code},
})

/** The client gets no reply, whether or not the request was processed. */
export class ConnectionLost extends Error {
  constructor(
    /** How long it takes until the client notices. */
    readonly delayMs = 0,
  ) {
    super('The connection was lost')
    this.name = 'ConnectionLost'
  }
}
