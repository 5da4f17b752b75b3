/*
 * Checks the layout on one phone size for a short bot message, a user message near the lower edge
 * and a message taller than the window.
 */
import { expect, test } from 'vitest'
import { messageMenuLayout } from './message-menu-layout.ts'

/**
 * With the 12px gap, the usable height runs from 24 to 676.
 */
const phone = { width: 375, height: 700, topInset: 12, bottomInset: 12 }

test.each([
  [
    'the bot’s short message keeps its place',
    { x: 20, y: 300, width: 120, height: 40 },
    false,
    {
      top: 232,
      bubbleLeft: 20,
      width: 120,
      previewHeight: 40,
      reactionLeft: 20,
      commandLeft: 20,
      commandTop: 120,
    },
  ],
  [
    'the user’s message has all right edges in line, and moves up from the lower edge',
    { x: 235, y: 640, width: 120, height: 40 },
    true,
    { top: 444, bubbleLeft: 235, reactionLeft: 23, reactionWidth: 332, commandLeft: 95, commandWidth: 260 },
  ],
  [
    'a message taller than the window scrolls, and the commands lie over its end',
    { x: 0, y: -900, width: 375, height: 3000 },
    false,
    { top: 24, bubbleLeft: 16, width: 343, previewHeight: 584, commandTop: 540 },
  ],
])('%s', (_, bounds, isUser, expected) => {
  // `toMatchObject` compares just the fields a case lists, so the others may change unnoticed.
  expect(messageMenuLayout(bounds, phone, 112, isUser)).toMatchObject(expected)
})
