type Report = {
  numPassedTests: number
  numFailedTests: number
  testResults: { status: string; assertionResults: { status: string }[] }[]
}

/** Counts the tests in a report of Vitest. A file that broke before its first test counts as one that failed. */
export function countTests(report: string) {
  const { numPassedTests, numFailedTests, testResults }: Report = JSON.parse(report)
  const broken = testResults.filter(
    ({ status, assertionResults }) =>
      status === 'failed' && !assertionResults.some(({ status }) => status === 'failed'),
  )
  return { passed: numPassedTests, failed: numFailedTests + broken.length }
}
