/*
 * Turns a chat message into a scripted reply. The exported answer function checks its cases in a
 * fixed order: a reply to a question, attachments, a live meeting reference, the table of minds,
 * and last a general offer of help. A mind pairs a pattern with a handler that drives the Work
 * object it is given, for instance by naming a step with use before it speaks, posts a card,
 * shares a file or adds a job. A browser handoff or a question ends the turn, and a later message
 * picks the thread up again. The user's own words reach titles and jobs through topicOf and
 * scheduleOf.
 */
import { splitLiveMeetingReference } from '#common/message-text/meeting-links.ts'
import { referenceText, splitReferences } from '#common/message-text/references.ts'
import { lookIntoApp, namesApp } from './app-minds.ts'
import { meetingsOf } from './application-api/meeting-records.ts'
import { answerAboutMeeting } from './live-meetings/answer-about-meeting.ts'
import type { Work } from './runtime/work.ts'

/**
 * The patterns written below have no g flag. They are shared by all messages, and with that flag
 * test would remember where it stopped and could miss a match in the next message.
 */
type Mind = { when: RegExp; answer: (work: Work) => Promise<void> }

/**
 * Milliseconds in one minute, the unit Date.now() counts in, so 15 * minutes is 900,000.
 */
const minutes = 60_000

/**
 * No time zone is passed, so the time is that of the zone the process runs in, in an English form
 * such as 9:05 AM.
 */
function inZone(time: number) {
  return new Date(time).toLocaleTimeString('en', { hour: 'numeric', minute: '2-digit' })
}

/** Goes on after its user did something in its browser, or chose not to. */
export async function carryOnInBrowser({ message, browser, use, say }: Work) {
  // A refusal is settled before the browser is looked at, so the user gets this answer whatever
  // state the browser is in.
  if (message.data.status === 'skipped') {
    await say('No problem, I’ll do without. I’ve kept the **9:06** in mind, and you can book it later.')
    return
  }
  await use('Looking at the page')
  // The optional chaining below lets a missing screen pass the control check and end at the
  // sign-in reply.
  const screen = browser.look()
  // Control is checked before sign-in, so a user who has signed in but still holds the browser is
  // first asked to release it.
  if (screen?.isControlled) return say('You still have control of my browser. Release it, and I’ll carry on.')
  if (!screen?.signedInAs) return say('The page still asks to sign in, so I’ll carry on without an account.')
  await use('Looking for your trains', 1800)
  await say(`Thanks, I’m signed in as **${screen.signedInAs}**. Your ticket for the **9:06** is booked.`)
}

/** Tried in order; the first that fits what the user wrote answers. */
const minds: Mind[] = [
  { when: /^I’m done in the browser/, answer: carryOnInBrowser },
  { when: namesApp, answer: lookIntoApp },
  {
    when: /^Generate profile picture:/,
    async answer({ say }) {
      await say(
        'I can’t draw here. You can **upload** a picture for me instead, where you asked for this one.',
      )
    },
  },
  {
    when: /\brestart\b.*\bbrowser\b/i,
    // This mind must stand before the next one, which also matches the word browser and would open
    // the sign-in page instead of restarting.
    async answer({ browser, use, say }) {
      await use('Restarting my browser')
      browser.restart()
      await say('My browser has started anew.')
    },
  },
  {
    when: /\b(browser|log ?in|sign ?in|website|password)\b/i,
    async answer({ browser, use, type, post, message }) {
      browser.open('sign-in')
      await use('Opening the website', 1800)
      await type()
      post({
        kind: 'browser_handoff',
        content: 'The site asks for your password. Please sign in, then I’ll carry on from there.',
        data: { handoff_id: message.id, status: 'pending' },
      })
    },
  },
  {
    when: /^\s*(thanks?( you)?|thank you|great|perfect|nice|awesome|lovely|cheers)\b.{0,40}$/i,
    // Reacts without writing anything. The pattern is anchored at both ends and allows at most 40
    // characters after the thanks, so a longer message that merely begins politely is left for the
    // minds below.
    async answer({ pause, react }) {
      await pause(900)
      react('❤️')
    },
  },
  {
    when: /\bwhat (can|do) you( all)? do\b|\bhow (can|do) you help\b/i,
    async answer({ say }) {
      await say(
        [
          'I remember your meetings, and I take work off your hands. For example:',
          '',
          '- **What was decided last week?**',
          '- **Remind me every Monday** to send the report',
          '- **Compare** what our competitors charge',
          '- **Draft** a summary for the team',
          '',
          'I can also use your apps once you connect them, and websites in a browser of my own.',
        ].join('\n'),
      )
    },
  },
  {
    when: /\b(decided?|decisions?)\b/i,
    async answer({ account, message, use, say }) {
      await use('Reading the notes of your meetings')
      // An empty list means the message names no meeting, and then all meetings are searched.
      // Otherwise only those whose id is listed count.
      const named = splitReferences(message.content).references.filter(({ kind }) => kind === 'meeting')
      // Returning an empty array drops a meeting from the result. The pattern takes the unbroken
      // run of “- ” lines after the heading: a Decided section with two such lines, a blank line
      // and a paragraph yields just the two lines.
      const found = meetingsOf(account).flatMap(({ id, title, source = '', notes }) => {
        const decisions = notes?.match(/^## Decided\s+((- .*\n?)+)/m)?.[1]
        if (!decisions || (named.length && !named.some((meeting) => meeting.id === id))) return []
        return `${referenceText({ kind: 'meeting', id, title, source, meetingId: '' })}\n\n${decisions.trim()}`
      })
      // Shows at most three meetings, in the order meetingsOf gives them. An empty list joins to
      // nothing, so the fallback sentence is said.
      await say(found.slice(0, 3).join('\n\n') || 'I found no decisions in the notes of your meetings.')
    },
  },
  {
    when: /\b(research|compare|competitors?|look into|find out|investigate)\b/i,
    async answer({ say, use, delegateTo, message }) {
      await use('Planning the research', 1200)
      await say(
        'On it. I’ve put a researcher on this in the background, so you can keep talking to me. ' +
          'You’ll get a short summary here, with sources.',
      )
      const topic = topicOf(message.content)
      // The first argument lists the steps, the second is the finished text. The call is not
      // awaited, so this handler ends right after its promise to the user.
      delegateTo(
        ['Searching the web', 'Reading six articles', 'Checking prices', 'Writing the summary'],
        [
          `Here’s what I found on **${topic}**.`,
          '',
          '| Option | Best for | Cost per month |',
          '|---|---|---|',
          '| Start small | Trying it with one team | €0 |',
          '| Shared plan | Up to 20 people | €180 |',
          '| Custom contract | Strict security needs | from €900 |',
          '',
          'I’d **start small for four weeks** and decide with real numbers. The shared plan can be cancelled monthly, so waiting costs nothing.',
        ].join('\n'),
      )
    },
  },
  {
    when: /\b(every (day|morning|week|monday|tuesday|wednesday|thursday|friday)|remind me|each (day|morning|week)|schedule)\b/i,
    // Stands before the writing mind, so that “Remind me every Monday to send the report” is taken
    // as a job here and not as a draft because of the word report.
    async answer({ use, addJob, say, message }) {
      await use('Setting up the job')
      const title = topicOf(message.content)
      const { schedule, schedule_label } = scheduleOf(message.content)
      // Schedule and label come from one call of scheduleOf, so what the user reads agrees with
      // what is stored. The instruction keeps the full message, while the title is shortened.
      addJob({
        name: title,
        title,
        trigger: 'cron',
        schedule,
        schedule_label,
        instruction: message.content,
      })
      await say(`Done: **${schedule_label}**, I’ll write to you here. You can pause it in my details.`)
    },
  },
  {
    when: /\b(write|draft|document|report|summary|summari[sz]e|file|plan|list|agenda)\b/i,
    async answer({ use, say, shareFile, message }) {
      await use('Reading your latest meetings')
      await use('Writing the draft', 1800)
      const topic = topicOf(message.content)
      await say(`Here’s a first version. I kept it to one page and marked **two open questions** for you.`)
      shareFile({
        name: 'First draft.md',
        mimeType: 'text/markdown',
        text: [
          `# ${topic}`,
          '',
          '## Where we are',
          '',
          'The pilot runs with three customers. Two use it daily, one has not started yet.',
          '',
          '## Next steps',
          '',
          '- Call the third customer before Thursday',
          '- Fix the two issues that came up in setup',
          '- Decide on the price by the end of the month',
          '',
          '## Open questions',
          '',
          '1. Who signs off the budget?',
          '2. Do we keep the discount after the pilot?',
          '',
        ].join('\n'),
      })
    },
  },
  {
    when: /\b(book|flight|train|travel|hotel|restaurant|table for|dinner|lunch|order)\b/i,
    async answer({ use, type, post }) {
      await use('Checking your calendar')
      await use('Comparing what’s available', 1800)
      await type()
      // A reply to this message is recognised in answer by the kind question, and its text is
      // confirmed as it stands: “The 9:06” becomes “The 9:06 it is.”
      post({
        kind: 'question',
        content: 'I found three that fit your day. Which one should I take?',
        data: {
          options: [
            {
              label: '9:06, arrives 10:52',
              value: 'The 9:06',
              description: '€29.90, one change less than the others',
            },
            { label: '10:06, arrives 11:53', value: 'The 10:06', description: '€54.90, most free seats' },
            { label: 'None of these', value: 'None of these', description: 'I’ll look at the afternoon' },
          ],
          allowCustom: true,
        },
      })
    },
  },
  {
    when: /\b(tomorrow|today|meetings?|calendar|prepare|week)\b/i,
    // Words as broad as today and week belong at the end. Placed higher, this mind would take
    // “book a table for today” from the one above.
    async answer({ use, say }) {
      await use('Looking at your calendar')
      await use('Reading the notes of last time')
      await say(
        [
          'Three things are worth preparing:',
          '',
          '1. **Decide the launch date.** Everyone left the last call with a different one.',
          '2. **Bring the pilot numbers.** 41 of 60 people came back in the second week.',
          '3. **Ask about the budget early.** It decides whether the rest makes sense.',
          '',
          'Shall I put this into a short agenda and share it?',
        ].join('\n'),
      )
    },
  },
]

/** Answers a message the way a good colleague would: says what it does, does it, and keeps it short. */
export async function answer(work: Work) {
  const { message, pause, say, use } = work
  await pause(500)

  // This comes before the minds because a reply such as “book the first” would match the booking
  // mind and bring up the same question again. Without a match, question is undefined and the
  // message goes on to the next check.
  const question = work.account.messages.get(work.bot)?.find(({ id }) => id === message.reply_to)
  if (question?.kind === 'question') {
    await use('Taking care of it')
    await say(`**${message.content.trim()}** it is. All set, and it’s in your calendar.`)
    return
  }

  // Attachments win over the text, which is not searched for a pattern then. An empty list has
  // length 0 and falls through.
  if (message.data.attachments?.length) {
    const names = message.data.attachments.map(({ name }) => `**${name}**`).join(' and ')
    await use('Reading what you sent', 1600)
    await say(`I’ve read ${names}. In short: it’s nearly there. What would you like me to do with it?`)
    return
  }

  const { reference, content } = splitLiveMeetingReference(message.content)
  // A live meeting reference also wins over the table, even if the message says compare or remind
  // me.
  if (reference) return answerAboutMeeting(work, reference.id, content)

  const mind = minds.find(({ when }) => when.test(message.content))
  if (mind) return mind.answer(work)

  await use('Thinking it through', 1000)
  await say(
    [
      'Happy to help with that. I can:',
      '',
      '- **draft it** for you to edit',
      '- **look into it** in the background',
      '- **remind you** about it every week',
      '',
      `Tell me which, or just say more. It’s ${inZone(Date.now())}; a first version would be ready by ${inZone(Date.now() + 15 * minutes)}.`,
    ].join('\n'),
  )
}

/** The user's own words, short enough for a title. */
function topicOf(text: string) {
  // Links shrink to their labels first, so that addresses don't use up the eight words. “Hey, can
  // you compare [train](x) prices?” becomes “Hey, can you compare train prices?”, loses its
  // opening words and its question mark, and ends as “Compare train prices”.
  const words = text
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/^\s*((please|can you|could you|hey|hi)\b[\s,]*)+/i, '')
    .replace(/[.?!\s]+$/, '')
    .split(/\s+/)
    .slice(0, 8)
    .join(' ')
  // Nothing is left of a message such as “Please?”, so a fixed title stands in.
  return words ? words[0]?.toUpperCase() + words.slice(1) : 'Your request'
}

/**
 * The order matters: a day's index is also its number in a cron expression, where Sunday is 0.
 */
const weekdays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']

function scheduleOf(text: string) {
  const words = text.toLowerCase()
  // Finds the first match in the order of the list, not of the text: “friday and monday” gives 1,
  // Monday. A plural such as “mondays” matches too.
  const named = weekdays.findIndex((day) => words.includes(day))
  // A week without a named day means Monday, so “every week” becomes “0 9 * * 1” with the label
  // “Mondays at 9:00 AM”. With neither, day stays -1 and the daily schedule applies.
  const day = named < 0 && /\bweek\b/.test(words) ? 1 : named
  if (day < 0) return { schedule: '0 9 * * *', schedule_label: 'Every day at 9:00 AM' }
  const name = weekdays[day] ?? ''
  return {
    schedule: `0 9 * * ${day}`,
    schedule_label: `${name[0]?.toUpperCase()}${name.slice(1)}s at 9:00 AM`,
  }
}
