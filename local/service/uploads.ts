import { Hono } from 'hono'
import type { ServiceContext } from './context.ts'

export function createUploads(_context: ServiceContext) {
  return new Hono()
}
