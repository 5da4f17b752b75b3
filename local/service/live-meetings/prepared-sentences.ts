/** What people say in every meeting here, in turn and from the start again, and what its notes keep of that. */
const sentences: readonly (readonly [speaker: string, text: string, note?: string])[] = [
  ['Speaker 1', 'Good morning everyone, shall we start with the launch?'],
  [
    'Speaker 2',
    'Yes. The pilot has three customers now, and two of them use it every day.',
    '## Launch\n\n- The pilot has three customers, and two of them use it every day.',
  ],
  ['Speaker 1', 'What keeps the third one from starting?'],
  [
    'Speaker 2',
    'They wait for the export. I can have it ready by Thursday.',
    '- The third one waits for the export, which is ready by **Thursday**.',
  ],
  ['Speaker 3', 'Then I would move the launch to the week after, so that nobody has to hurry.'],
  [
    'Speaker 1',
    'Agreed. Who tells the customers about the new date?',
    '- The launch moves to the **week after**.',
  ],
  ['Speaker 3', 'I will write to them this afternoon.', '- Speaker 3 tells the customers this afternoon.'],
  [
    'Speaker 2',
    'One more thing: the setup still takes twenty minutes, and people give up halfway.',
    '\n## Setup\n\n- It takes twenty minutes, and people give up halfway.',
  ],
  ['Speaker 1', 'Could we fill in most of it for them?'],
  ['Speaker 2', 'The company’s name and the time zone, yes. That would save half of it.'],
  [
    'Speaker 3',
    'Let us try that with the next two customers and compare.',
    '- The next two customers find the company’s name and the time zone filled in.',
  ],
  ['Speaker 1', 'Good. And the budget? We said we would decide today.'],
  ['Speaker 3', 'Finance needs the numbers of the pilot first. They come on Monday.'],
  [
    'Speaker 1',
    'Then we decide on Tuesday. Anything else?',
    '\n## Budget\n\n- It is decided on **Tuesday**, with the numbers of the pilot.',
  ],
  ['Speaker 2', 'No, that was all from me.'],
  ['Speaker 1', 'Thank you, that was quick. See you on Tuesday.'],
]

/**
 * Gives the sentence for a running number that counts from 0. There are 16, so number 16 starts
 * again with the first and 17 gives the second. The relay asks with the number of finished
 * utterances, and gets the same sentence each time until one is added: that lets a sentence grow
 * while it is being said. Numbers such as -1 or 0.5 find no entry and give an empty speaker and
 * text. The note is left out, as notesOf finds it by comparing the text. A shortened or changed
 * text brings no note, and one said twice brings its note once.
 */
export function preparedSentence(number: number) {
  const [speaker, text] = sentences[number % sentences.length] ?? ['', '']
  return { speaker, text }
}

/** The notes of a meeting in which these sentences were said. */
export const notesOf = (said: readonly string[]) =>
  sentences.flatMap(([, text, note]) => (note && said.includes(text) ? note : [])).join('\n')
