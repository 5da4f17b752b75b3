import { Hono } from 'hono'
import type { ServiceContext } from './context.ts'

export function createBrowserService(_context: ServiceContext) {
  return new Hono()
}
