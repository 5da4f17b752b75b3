/** For a file that may not be there, which then gives nothing: `readFile(path, 'utf8').catch(ignoreMissing)`. */
export function ignoreMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== 'ENOENT') throw error
}
