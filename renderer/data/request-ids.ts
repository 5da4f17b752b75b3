/**
 * The ids that requests are sent with, one for each slot (a recipient, a form). The same content keeps its id until it
 * has arrived safely, so that a repeat after a failure counts as the same request.
 */
export function createRequestIds() {
  const slots = new Map<string, { signature: string; id: string }>()

  function idFor(slot: string, ...content: unknown[]) {
    const signature = JSON.stringify(content)
    const known = slots.get(slot)
    const id = known?.signature === signature ? known.id : crypto.randomUUID()
    slots.set(slot, { signature, id })
    return id
  }

  return {
    idFor,
    settle: (slot: string) => void slots.delete(slot),
    /** Gives a settled slot its id back, for the same content as before. */
    restore: (slot: string, id: string, ...content: unknown[]) =>
      void slots.set(slot, { signature: JSON.stringify(content), id }),
  }
}
