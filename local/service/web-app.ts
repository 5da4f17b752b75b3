import { Hono } from 'hono'
import type { ServiceContext } from './context.ts'

export function createWebApp(_context: ServiceContext) {
  return new Hono()
}
