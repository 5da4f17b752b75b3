/*
 * Puts the chat's libraries on window, so that a bundler can't drop them as unused; the import
 * adds those of the sign-in page.
 */
import * as AlertDialog from '@radix-ui/react-alert-dialog'
import { Editor, Extension, Node } from '@tiptap/core'
import { UndoRedo } from '@tiptap/extensions/undo-redo'
import { openDB } from 'idb'
import Markdown from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { useStore } from 'zustand'
import '../sign-in-libraries/page.ts'

Object.assign(window, {
  more: [AlertDialog, Editor, Extension, Node, UndoRedo, openDB, Markdown, remarkGfm, useStore],
})
