import { Hono } from 'hono'
import type { ServiceContext } from './context.ts'

export function createApplicationApi(_context: ServiceContext) {
  return new Hono()
}
