type OwnPart = {
  /** Settles once it has what the device keeps for its user. */
  loading: Promise<void>
  /** Somebody else is signed in, or nobody: it begins nothing more. */
  end: () => void
}

/**
 * What `perAccount` does, for the queues that accounts themselves are made of: a part for whoever is signed in, made
 * anew at each sign-in. What still runs for a former user changes only their own part, which nobody sees any more. Who
 * comes back meets it as they would meet another tab.
 */
export function createPerOwner<Part extends OwnPart>(open: (owner: string) => Part) {
  let owner: string | null = null
  let part: Part | undefined

  return {
    current: () => part,
    of(user: string) {
      if (!part || user !== owner) throw new Error('Account changed')
      return part
    },
    /** Resolves once the user's part is loaded. One that can't be is tried again the next time. */
    async setOwner(next: string | null) {
      if (next === owner) return part?.loading
      part?.end()
      const opened = next === null ? undefined : open(next)
      owner = next
      part = opened
      try {
        await opened?.loading
      } catch (error) {
        if (part === opened) {
          owner = null
          part = undefined
        }
        throw error
      }
    },
  }
}
