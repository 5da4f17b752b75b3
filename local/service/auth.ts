import { Hono } from 'hono'
import type { ServiceContext } from './context.ts'

export function createAuth(_context: ServiceContext) {
  return new Hono()
}
