/*
 * Works out from a file's name and MIME type how it is previewed and what its card shows. Two
 * separate ordered tables serve this, one for the preview and one for icon, label and colour, and
 * in both the first row that fits wins, by MIME type or by extension. A file can thus be known to
 * one and not to the other: "a.zip" is an Archive on its card but "unknown" to the preview. Labels
 * and numbers are put into the current language when they are asked for.
 */
import {
  Braces,
  CodeXml,
  Database,
  File,
  FileArchive,
  FileCode,
  FileImage,
  FileSpreadsheet,
  FileTerminal,
  FileText,
  FileType,
  LetterText,
  type LucideIcon,
  Music,
  Presentation,
  SlidersHorizontal,
  Table,
  Video,
} from 'lucide-react'
import type { Attachment } from '#common/records/attachment.ts'
import { getLocale, t } from '#renderer/data/texts.ts'

/**
 * 'unknown' has no row in the table below; it is the answer when nothing there fits.
 */
export type PreviewKind =
  'image' | 'pdf' | 'office' | 'video' | 'audio' | 'html' | 'markdown' | 'text' | 'unknown'

type Named = Pick<Attachment, 'name'> & { mimeType?: string }

/**
 * Splits at single spaces, so a doubled space would add an empty extension, which a name ending in
 * a dot would then match.
 */
const words = (list: string) => list.split(' ')

/** The first match tells how a file is previewed. */
const previews: [kind: PreviewKind, mimeType: RegExp, extensions: string[]][] = [
  ['image', /^image\//, words('png jpg jpeg gif webp svg avif bmp heic heif')],
  ['pdf', /^application\/pdf$/, ['pdf']],
  ['office', /word|sheet|excel|presentation|powerpoint/, words('doc docx xls xlsx ppt pptx')],
  ['video', /^video\//, words('mp4 webm mov')],
  ['audio', /^audio\//, words('mp3 m4a ogg wav aac flac')],
  ['html', /^text\/html$/, words('htm html')],
  ['markdown', /^text\/markdown$/, words('md markdown')],
  ['text', /^text\//, words('txt csv tsv json xml yml yaml log py js jsx ts tsx css sh sql toml')],
]

/** A name without a dot counts as an extension: "README", "Makefile". */
function extensionOf(name: string) {
  // Without a dot lastIndexOf gives -1, so the slice starts at 0 and keeps the whole name.
  // "Photo.JPG" gives "jpg" and "a.tar.gz" gives "gz"; the lists are in lower case, so the name
  // has to be, too.
  return name.slice(name.lastIndexOf('.') + 1).toLowerCase()
}

export function previewKind({ name, mimeType = '' }: Named): PreviewKind {
  const extension = extensionOf(name)
  // The order of rows counts for more than the way they match: "data.csv" sent as
  // "application/vnd.ms-excel" is "office", because that row comes before "text". An empty MIME
  // type fits no pattern and leaves the choice to the extension.
  const match = previews.find(([, type, extensions]) => type.test(mimeType) || extensions.includes(extension))
  return match?.[0] ?? 'unknown'
}

/**
 * `satisfies` checks the values yet keeps the keys as literals, so a row that names an icon
 * missing here fails to compile.
 */
export const fileIcons = {
  pdf: FileType,
  document: FileText,
  spreadsheet: FileSpreadsheet,
  presentation: Presentation,
  video: Video,
  image: FileImage,
  audio: Music,
  markup: CodeXml,
  json: Braces,
  markdown: LetterText,
  table: Table,
  configuration: SlidersHorizontal,
  database: Database,
  script: FileTerminal,
  code: FileCode,
  archive: FileArchive,
  text: FileText,
  file: File,
} satisfies Record<string, LucideIcon>

type AttachmentTypeEntry = {
  icon: keyof typeof fileIcons
  label: string
  /** Tints the card. */
  color: string
}

/**
 * Rows without a MIME pattern are found by extension alone.
 */
type TypeRow = AttachmentTypeEntry & { mimeType?: RegExp; extensions: string[] }

/** The first match is what a card calls the file. */
const types: TypeRow[] = [
  {
    icon: 'pdf',
    label: 'PDF',
    color: '#f2a3a3',
    mimeType: /^application\/pdf$/,
    extensions: ['pdf'],
  },
  {
    icon: 'document',
    label: 'Document',
    color: '#9bbffc',
    mimeType: /msword|wordprocessingml|vnd\.oasis\.opendocument\.text/,
    extensions: words('doc docx odt'),
  },
  {
    icon: 'spreadsheet',
    label: 'Spreadsheet',
    color: '#95d5b2',
    mimeType: /sheet|excel/,
    extensions: words('xls xlsx ods'),
  },
  {
    icon: 'presentation',
    label: 'Presentation',
    color: '#f4bd96',
    mimeType: /presentation|powerpoint/,
    extensions: words('ppt pptx odp'),
  },
  {
    icon: 'video',
    label: 'Video',
    color: '#c9aff0',
    mimeType: /^video\//,
    extensions: words('mp4 mov webm m4v'),
  },
  {
    icon: 'image',
    label: 'Image',
    color: '#c9aff0',
    mimeType: /^image\//,
    extensions: words('png jpg jpeg gif webp heic heif avif bmp svg'),
  },
  {
    icon: 'audio',
    label: 'Audio',
    color: '#91d5d6',
    mimeType: /^audio\//,
    extensions: words('mp3 m4a ogg wav aac flac'),
  },
  {
    icon: 'markup',
    label: 'HTML / XML',
    color: '#e8b59b',
    mimeType: /html|xml/,
    extensions: words('htm html xhtml xml'),
  },
  {
    icon: 'json',
    label: 'JSON',
    color: '#e2ce96',
    mimeType: /json/,
    extensions: words('json jsonl ndjson'),
  },
  {
    icon: 'markdown',
    label: 'Markdown',
    color: '#c5b4e5',
    mimeType: /markdown/,
    extensions: words('md mdx markdown'),
  },
  { icon: 'table', label: 'Table', color: '#a2d1bd', extensions: words('csv tsv') },
  {
    icon: 'configuration',
    label: 'Configuration',
    color: '#dab1ca',
    extensions: words('yml yaml toml ini conf env'),
  },
  { icon: 'database', label: 'Database', color: '#9ecbdc', extensions: words('sql sqlite db') },
  {
    icon: 'script',
    label: 'Script',
    color: '#b0d1ad',
    extensions: words('sh bash zsh fish ps1 bat cmd'),
  },
  {
    icon: 'code',
    label: 'Code',
    color: '#a8c5e5',
    extensions: words('js jsx ts tsx py rb go rs java c cpp h css scss'),
  },
  { icon: 'archive', label: 'Archive', color: '#d9c09b', extensions: words('zip gz tar 7z rar') },
  { icon: 'text', label: 'Text', color: '#bac9d8', mimeType: /^text\//, extensions: words('txt log rtf') },
]

const anyFile: AttachmentTypeEntry = { icon: 'file', label: 'File', color: '#c5c5cf' }

export function attachmentType({ name, mimeType = '' }: Named): AttachmentTypeEntry {
  const extension = extensionOf(name)
  // The MIME type of a .docx contains "openxmlformats", so Document has to come before the row
  // that looks for "xml", and so does Image for "image/svg+xml". Text comes last because its
  // pattern takes whatever begins with "text/".
  const { icon, label, color } =
    types.find((row) => row.mimeType?.test(mimeType) || row.extensions.includes(extension)) ?? anyFile
  return { icon, label: t(label), color }
}

/** "PDF · 1.4 MB" */
export function attachmentSubtitle(file: Named & { size?: number }) {
  // Unlike extensionOf, this needs a dot: "README" has no extension here and gets the label
  // "File", while "a.pdf" gives "PDF".
  const extension = /\.([^.]+)$/.exec(file.name)?.[1]
  const label = extension ? extension.toUpperCase() : attachmentType(file).label
  // Only a missing size is left out; 0 bytes are shown as 1 KB.
  return file.size === undefined ? label : `${label} · ${fileSize(file.size)}`
}

/** With one decimal. */
export function megabytes(bytes: number) {
  return (bytes / 1_048_576).toLocaleString(getLocale(), {
    minimumFractionDigits: 1,
    maximumFractionDigits: 1,
    useGrouping: false,
  })
}

function fileSize(bytes: number) {
  if (bytes >= 1_048_576) return t('{{v0}} MB', { v0: megabytes(bytes) })
  // Dividing by 102.4 and then by 10 rounds to tenths: 1,536 bytes become 15, then 1.5. Less than
  // one kilobyte is shown as 1, and one byte below a megabyte gives 1024, which is written without
  // a separator.
  const kilobytes = Math.max(1, Math.round(bytes / 102.4) / 10)
  return t('{{v0}} KB', { v0: kilobytes.toLocaleString(getLocale(), { useGrouping: false }) })
}

/** The name without its extension, so that a long one can be cut short while the extension stays in view. */
export function attachmentTitle(name: string) {
  // Something must stand before the last dot, so ".env" stays whole, while "a.tar.gz" becomes
  // "a.tar".
  return /^(.+)\.[^.]+$/.exec(name)?.[1] ?? name
}
