import { Hono } from 'hono'
import type { ServiceContext } from './context.ts'

export function createConfig(_context: ServiceContext) {
  return new Hono()
}
