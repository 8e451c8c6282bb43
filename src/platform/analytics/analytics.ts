type AnalyticsValue = string | number | boolean | null
export type AnalyticsProperties = Record<string, AnalyticsValue | undefined>

/** What a product-analytics service would have to offer. */
export interface AnalyticsClient {
  identify(userId: string, properties: Record<string, AnalyticsValue>): void
  reset(): void
  capture(event: string, properties: Record<string, AnalyticsValue>): void
  screen(name: string, properties: Record<string, AnalyticsValue>): void
  Provider: React.ComponentType<{
    client: AnalyticsClient
    autocapture: {captureScreens: boolean; captureTouches: boolean}
    children: React.ReactNode
  }>
}

export function sanitizeProperties(
  properties: AnalyticsProperties = {},
): Record<string, AnalyticsValue> {
  const sent: Record<string, AnalyticsValue> = {app_surface: 'mobile', platform: 'android'}
  for (const [key, value] of Object.entries(properties)) if (value !== undefined) sent[key] = value
  return sent
}

/** Callers report and forget: without a client every call does nothing. */
export const createAnalytics = (client: AnalyticsClient | undefined) => ({
  enabled: client !== undefined,
  capture(event: string, properties?: AnalyticsProperties) {
    client?.capture(event, sanitizeProperties(properties))
  },
  screen(name: string, properties?: AnalyticsProperties) {
    client?.screen(name, sanitizeProperties(properties))
  },
  identify(userId?: string | null, properties?: AnalyticsProperties) {
    if (userId) client?.identify(userId, sanitizeProperties(properties))
  },
  reset() {
    client?.reset()
  },
})

/** No analytics service is configured. */
export const analyticsClient = undefined as AnalyticsClient | undefined
export const analytics = createAnalytics(analyticsClient)
