export { botActivity, botExecutions } from './bot-activity/bot-activity.ts'
export { BotActivityObserver, useActivityBots } from './bot-activity/bot-activity-observer.tsx'
export { activeRun, mainActivityRun } from './bot-activity/runs-at-work.ts'
export { WorkerActivity } from './bot-activity/worker-activity.ts'
