import { Hono } from 'hono'
import type { ServiceContext } from './context.ts'

export function createFunctions(_context: ServiceContext) {
  return new Hono()
}
