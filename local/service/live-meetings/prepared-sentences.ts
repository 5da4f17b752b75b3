/** What people say in every meeting here, in turn and from the start again. */
const sentences = [
  ['Speaker 1', 'Good morning everyone, shall we start with the launch?'],
  ['Speaker 2', 'Yes. The pilot has three customers now, and two of them use it every day.'],
  ['Speaker 1', 'What keeps the third one from starting?'],
  ['Speaker 2', 'They wait for the export. I can have it ready by Thursday.'],
  ['Speaker 3', 'Then I would move the launch to the week after, so that nobody has to hurry.'],
  ['Speaker 1', 'Agreed. Who tells the customers about the new date?'],
  ['Speaker 3', 'I will write to them this afternoon.'],
  ['Speaker 2', 'One more thing: the setup still takes twenty minutes, and people give up halfway.'],
  ['Speaker 1', 'Could we fill in most of it for them?'],
  ['Speaker 2', 'The company’s name and the time zone, yes. That would save half of it.'],
  ['Speaker 3', 'Let us try that with the next two customers and compare.'],
  ['Speaker 1', 'Good. And the budget? We said we would decide today.'],
  ['Speaker 3', 'Finance needs the numbers of the pilot first. They come on Monday.'],
  ['Speaker 1', 'Then we decide on Tuesday. Anything else?'],
  ['Speaker 2', 'No, that was all from me.'],
  ['Speaker 1', 'Thank you, that was quick. See you on Tuesday.'],
] as const

export function preparedSentence(number: number) {
  const [speaker, text] = sentences[number % sentences.length] ?? sentences[0]
  return { speaker, text }
}
