export { BotActivity, botActivity, botExecutions, withBotActivity } from './bot-activity/bot-activity.ts'
export {
  BotActivityObserver,
  ThreadObserver,
  useActivityBots,
} from './bot-activity/bot-activity-observer.tsx'
export { activeRun, mainActivityRun, workerActivityRun } from './bot-activity/runs-at-work.ts'
export { WorkerActivity } from './bot-activity/worker-activity.ts'
