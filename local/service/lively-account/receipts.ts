import type { Days } from './days.ts'
import { bot, me, type Scene } from './script.ts'

const bought: [what: string, category: string, around: number][] = [
  ['Lunch with Priya', 'Meals', 34],
  ['Train to Hamburg', 'Travel', 39],
  ['Coffee for the team', 'Meals', 17],
  ['Printer paper and pens', 'Office', 23],
  ['Taxi to the station', 'Travel', 18],
  ['Ads for the launch', 'Marketing', 86],
  ['Two books for research', 'Learning', 41],
  ['Dinner with Elena from Marlowe Books', 'Meals', 72],
  ['Stamps', 'Office', 9],
  ['Hotel in Hamburg, one night', 'Travel', 118],
  ['Photos for the website', 'Marketing', 45],
  ['Fruit for the office', 'Office', 28],
  ['Parking at The Reading Room', 'Travel', 7],
]

const replies = [
  (category: string, total: string) =>
    `Filed under **${category}**. That makes ${total} this month, all together.`,
  (category: string, total: string) => `Got it, that’s **${category}**. ${total} so far this month.`,
  (category: string) => `Saved under **${category}**.`,
  (category: string, total: string) => `Done, it’s with **${category}**. You’re at ${total} this month.`,
]

const euros = (amount: number) => `€${amount.toFixed(2)}`

/** Five months of receipts, one by one: the longest conversation of the account. */
export function receiptScenes({ daysAgo }: Days): Scene[] {
  const scenes: Scene[] = [
    [
      daysAgo(151, '09:10'),
      me('Hi Penny. I’ll send you what I spend for work, and you keep it in order. Deal?'),
      bot(
        'Deal. Just tell me what and how much. On the first of each month you get the total, sorted for Jonas.',
      ),
    ],
  ]
  let month = new Date(daysAgo(150, '12:00')).getMonth()
  let totals = new Map<string, number>()

  for (let day = 150; day > 0; day--) {
    const time = daysAgo(day, `${9 + (day % 9)}:${10 + ((day * 7) % 48)}`)
    const date = new Date(time)
    if (date.getMonth() !== month) {
      const rows = [...totals].sort(([, one], [, other]) => other - one)
      const sum = rows.reduce((sum, [, amount]) => sum + amount, 0)
      const name = new Date(date.getFullYear(), month).toLocaleString('en', { month: 'long' })
      scenes.push([
        daysAgo(day, '08:00'),
        bot(
          [
            `**${name} is closed: ${euros(sum)}.**`,
            '',
            '| Category | Amount |',
            '|---|---:|',
            ...rows.map(([category, amount]) => `| ${category} | ${euros(amount)} |`),
            '',
            'Jonas has the list.',
          ].join('\n'),
          {
            file: {
              name: `Expenses ${name}.csv`,
              mimeType: 'text/csv',
              text: [
                'Category,Amount',
                ...rows.map(([category, amount]) => `${category},${amount.toFixed(2)}`),
                '',
              ].join('\n'),
            },
          },
        ),
      ])
      month = date.getMonth()
      totals = new Map()
    }
    const [what, category, around] = bought[(day * 5) % bought.length] ?? ['Coffee', 'Meals', 4]
    const amount = around + ((day * 37) % 100) / 10 - 3
    totals.set(category, (totals.get(category) ?? 0) + amount)
    const total = euros([...totals.values()].reduce((sum, each) => sum + each, 0))
    const reply = replies[day % replies.length]
    scenes.push([time, me(`${what}, ${amount.toFixed(2)}`), bot(reply?.(category, total) ?? '')])
  }
  return scenes
}
