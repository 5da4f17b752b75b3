/** One speaker's turn, as far as it is understood. A later one with the same key takes its place. */
export type TranscriptTurn = { key: string; text: string; final: boolean; segments?: unknown }

/** What the relay says. `offset_frames` counts samples of the audio journal. */
export type RelayMessage =
  | {
      type: 'ready'
      offset_frames?: unknown
      idle_streams?: unknown
      suspended?: unknown
      audio_chunk_bytes?: unknown
      audio_interval_ms?: unknown
      transcript?: string
    }
  | { type: 'suspended' | 'error' }
  | { type: 'transcript-turn'; key?: unknown; text?: unknown; final?: unknown; segments?: unknown }
  | { type: 'interim'; text: string }
  | { type: 'final'; segment: { text: string } }
  | { type: 'complete'; transcript?: string }

/** What the relay is told, beside the sound. */
export type RelayRequest =
  | { type: 'start'; id: string; token: string; idle: boolean }
  | { type: 'suspend' }
  | { type: 'resume'; offset_frames: number }
  | { type: 'finish'; offset_frames?: number }
