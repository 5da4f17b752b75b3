/** What went wrong, in the error's own words: people don't want its kind in front of them. */
export const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))
