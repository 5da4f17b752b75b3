const bars = [
  ['Week 1', 42],
  ['Week 2', 58],
  ['Week 3', 73],
  ['Week 4', 96],
  ['Week 5', 121],
] as const

const chart = `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="600" viewBox="0 0 960 600" font-family="system-ui, sans-serif">
  <rect width="960" height="600" fill="#fbfaf8"/>
  <text x="64" y="84" font-size="30" font-weight="600" fill="#26242b">Orders through the pilot</text>
  <text x="64" y="118" font-size="19" fill="#7b7783">Marlowe Books, per week</text>
${bars
  .map(([week, orders], index) => {
    const x = 80 + index * 168
    const height = orders * 3
    return `  <rect x="${x}" y="${520 - height}" width="112" height="${height}" rx="10" fill="${index === 4 ? '#7b61d1' : '#cfc4f2'}"/>
  <text x="${x + 56}" y="${506 - height}" font-size="21" font-weight="600" fill="#26242b" text-anchor="middle">${orders}</text>
  <text x="${x + 56}" y="554" font-size="18" fill="#7b7783" text-anchor="middle">${week}</text>`
  })
  .join('\n')}
</svg>
`

export const pilotChart = { name: 'Pilot orders.svg', mimeType: 'image/svg+xml', text: chart }

export const marketReport = {
  name: 'How bookshops sell online.md',
  mimeType: 'text/markdown',
  text: `# How independent bookshops sell online

Twelve shops, five conversations, one afternoon of reading.

## What we learned

- **Most orders are picked up in the shop.** Delivery matters less than everyone thinks.
- **Stock is the hard part.** Nine of twelve shops count by hand on Sunday evening.
- **Nobody wants another dashboard.** They want one list in the morning.

## Who else is out there

| Service | Monthly fee | Share of each sale | Stock |
|---|---|---|---|
| Shelfwise | €49 | none | by hand |
| Papertrail | none | 8% | automatic |
| Openbook | €120 | 2% | automatic |

## What I would do

1. Lead with the morning list.
2. Keep the price simple: one fee, no share of sales.
3. Offer to do the first stock count together.
`,
}

export const newsletter = {
  name: 'Newsletter draft.md',
  mimeType: 'text/markdown',
  text: `# Sunday evenings are yours again

For years, Elena closed Marlowe Books at six, made tea, and counted books until nine.

Last month she stopped. The shelves count themselves now, and on Monday morning there is one short list of what to order.

> “I read a whole novel on a Sunday. In my own shop. I’d forgotten what that’s like.”

**Would you like your Sundays back?** We have room for four more shops this autumn.
`,
}

export const interviewNotes = {
  name: 'Interview questions.md',
  mimeType: 'text/markdown',
  text: `# Interview: customer success

1. Tell me about a customer you almost lost.
2. A shop owner calls, upset, on a Saturday. What do you do first?
3. What would you want to know about us before you said yes?
`,
}
