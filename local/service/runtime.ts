import { Hono } from 'hono'
import type { ServiceContext } from './context.ts'

export function createRuntime(_context: ServiceContext) {
  return new Hono()
}
