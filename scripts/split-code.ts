import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { normalizePath, type Rolldown } from 'vite'

type Context = Parameters<Extract<Rolldown.CodeSplittingGroup['name'], (...args: never[]) => unknown>>[1]

const page = fileURLToPath(new URL('../renderer', import.meta.url))

/** The files that the page begins with, then those of its workspace, then those of the desktop app's small windows. */
const beginnings = {
  start: ['main.tsx'],
  workspace: ['shell/gates/account-gates.tsx', 'shell/shell.tsx'],
  overlay: ['floating/overlay/main.tsx'],
  guide: ['floating/permission-guide/main.tsx'],
}

type Part = keyof typeof beginnings

/**
 * Puts into one file what the same parts need from their first moment on. Left to itself, the build makes a file of every
 * icon that two of them share, and over a phone's network 150 files take their time.
 */
export function splitByParts(): Rolldown.CodeSplittingGroup[] {
  let partsOf: Map<string, Part[]> | undefined
  // What more parts need comes first: it needs nothing that fewer of them do, so no two files wait for each other.
  return [4, 3, 2, 1].map((count) => ({
    priority: count,
    name(id, build) {
      partsOf ??= findParts(build)
      const parts = partsOf.get(id) ?? []
      // A small window's own code goes to work as soon as it is loaded, and the page may want a piece of it.
      const isOfPage = parts.includes('start') || parts.includes('workspace')
      return isOfPage && parts.length === count ? parts.join('-') : null
    },
  }))
}

function findParts(build: Context) {
  const partsOf = new Map<string, Part[]>()
  for (const part of Object.keys(beginnings) as Part[]) {
    const needed = new Set(beginnings[part].map((file) => normalizePath(join(page, file))))
    // The set grows while it is gone through.
    for (const id of needed) {
      const module = build.getModuleInfo(id)
      if (!module) throw new Error(`The page has no ${id}.`)
      partsOf.set(id, [...(partsOf.get(id) ?? []), part])
      for (const imported of module.importedIds) needed.add(imported)
    }
  }
  return partsOf
}
