/*
 * What crosses between page and main process travels as text, and arrives as a structured clone would.
 * Both functions also run inside the page, as source text: they may use nothing from outside themselves.
 */

export function packValue(value: unknown): string {
  const uncloneable = () => new Error('An object could not be cloned.')
  const nodes: unknown[] = []
  const places = new Map<object, number>()

  const toBase64 = (bytes: Uint8Array) => {
    const native =
      globalThis.Buffer?.from(bytes).toString('base64') ?? (bytes as { toBase64?: () => string }).toBase64?.()
    if (native !== undefined) return native
    let text = ''
    for (let start = 0; start < bytes.length; start += 32_768) {
      text += String.fromCharCode(...bytes.subarray(start, start + 32_768))
    }
    return btoa(text)
  }
  const add = (part: unknown): number => {
    if (typeof part === 'object' && part !== null) {
      const known = places.get(part)
      if (known !== undefined) return known
      places.set(part, nodes.length)
    }
    const place = nodes.push(null) - 1
    nodes[place] = describe(part)
    return place
  }
  const describe = (part: unknown): unknown[] => {
    if (part === null || typeof part === 'string' || typeof part === 'boolean') return ['plain', part]
    if (part === undefined) return ['undefined']
    if (typeof part === 'number') return ['number', Object.is(part, -0) ? '-0' : String(part)]
    if (typeof part === 'bigint') return ['bigint', String(part)]
    if (Array.isArray(part)) return ['array', part.map(add)]
    if (part instanceof Date) return ['date', part.getTime()]
    if (part instanceof RegExp) return ['pattern', part.source, part.flags]
    if (part instanceof Map) return ['map', [...part].map(([key, item]) => [add(key), add(item)])]
    if (part instanceof Set) return ['set', [...part].map(add)]
    if (part instanceof Error) return ['error', part.name, part.message, part.stack]
    if (part instanceof ArrayBuffer) return ['buffer', toBase64(new Uint8Array(part))]
    if (ArrayBuffer.isView(part)) {
      const bytes = new Uint8Array(part.buffer, part.byteOffset, part.byteLength)
      return ['view', Object.prototype.toString.call(part).slice(8, -1), toBase64(bytes)]
    }
    if (Object.prototype.toString.call(part) !== '[object Object]') throw uncloneable()
    return ['object', Object.entries(part as object).map(([key, item]) => [key, add(item)])]
  }

  let clone: unknown
  try {
    // Refuses functions and the like, and strips classes down to their data.
    clone = structuredClone(value)
  } catch {
    throw uncloneable()
  }
  add(clone)
  return JSON.stringify(nodes)
}

export function unpackValue(text: string): unknown {
  const nodes: [string, ...unknown[]][] = JSON.parse(text)
  const made = new Map<number, unknown>()

  const toBytes = (base64: unknown) => {
    if (globalThis.Buffer) return new Uint8Array(globalThis.Buffer.from(String(base64), 'base64'))
    const text = atob(String(base64))
    const bytes = new Uint8Array(text.length)
    for (let place = 0; place < text.length; place++) bytes[place] = text.charCodeAt(place)
    return bytes
  }
  const keep = <Made>(place: number, value: Made) => {
    made.set(place, value)
    return value
  }
  const build = (place: number): unknown => {
    if (made.has(place)) return made.get(place)
    const [kind, first, second, third] = nodes[place] as [string, unknown, unknown, unknown]
    switch (kind) {
      case 'undefined':
        return undefined
      case 'number':
        return Number(first)
      case 'bigint':
        return BigInt(String(first))
      case 'date':
        return keep(place, new Date(first as number))
      case 'pattern':
        return keep(place, new RegExp(String(first), String(second)))
      case 'buffer':
        return keep(place, toBytes(first).buffer)
      case 'view': {
        const View = Reflect.get(globalThis, String(first)) as new (buffer: ArrayBuffer) => object
        return keep(place, new View(toBytes(second).buffer))
      }
      case 'error': {
        const error = keep(place, new Error(String(second)))
        error.stack = third as string
        if (first !== 'Error') error.name = String(first)
        return error
      }
      case 'array': {
        const list = keep<unknown[]>(place, [])
        for (const item of first as number[]) list.push(build(item))
        return list
      }
      case 'map': {
        const map = keep(place, new Map())
        for (const [key, item] of first as [number, number][]) map.set(build(key), build(item))
        return map
      }
      case 'set': {
        const set = keep(place, new Set())
        for (const item of first as number[]) set.add(build(item))
        return set
      }
      case 'object': {
        const object = keep<Record<string, unknown>>(place, {})
        for (const [key, item] of first as [string, number][]) {
          // Plain assignment would give the key "__proto__" a meaning.
          Object.defineProperty(object, key, {
            value: build(item),
            writable: true,
            enumerable: true,
            configurable: true,
          })
        }
        return object
      }
      default:
        return first
    }
  }
  return build(0)
}
