import type {JsonSchema, SmartCaptureToolDefinition} from './types'

type Properties = Readonly<Record<string, JsonSchema>>

export const stringSchema = (description?: string): JsonSchema => ({
  type: 'string',
  ...(description && {description}),
})

export const enumSchema = (values: readonly string[], description?: string): JsonSchema => ({
  type: 'string',
  enum: values,
  ...(description && {description}),
})

export const numberSchema = (description?: string): JsonSchema => ({
  type: 'number',
  ...(description && {description}),
})

export const booleanSchema = (description?: string): JsonSchema => ({
  type: 'boolean',
  ...(description && {description}),
})

export const nullableSchema = (schema: JsonSchema): JsonSchema => ({
  anyOf: [schema, {type: 'null'}],
})

/**
 * Schema of an object without additional properties. All properties are optional unless listed in
 * `required`.
 */
export const objectSchema = (properties: Properties, required?: readonly string[]): JsonSchema => ({
  type: 'object',
  additionalProperties: false,
  properties,
  ...(required && {required}),
})

export const functionTool = (
  name: string,
  description: string,
  parameters: JsonSchema,
): SmartCaptureToolDefinition => ({type: 'function', name, description, parameters})

/** Fields of a recurrence rule. The time zone is always the device's. */
export const recurrenceSchemaProperties = (timezone: string): Properties => ({
  rrule: stringSchema(
    'RFC5545 RRULE string, for example FREQ=DAILY, FREQ=WEEKLY;BYDAY=MO,WE, or FREQ=MONTHLY;BYMONTHDAY=15.',
  ),
  dtstart: stringSchema('First upcoming local occurrence in YYYY-MM-DDTHH:mm:ss.sss format.'),
  timezone: stringSchema(`Must be exactly "${timezone}"`),
  exDates: {type: 'array', items: stringSchema()},
})

export const REQUIRED_RECURRENCE_FIELDS = ['rrule', 'dtstart', 'timezone'] as const
