/*
 * Passes the detail of 'capture-command' events to one recorder, which answers through the global
 * bridge.
 */
import type { CaptureBridge, CaptureCommand } from '#bridge/contract.ts'
import { createRecorder } from './recorder.ts'

declare const capture: CaptureBridge

const obey = createRecorder(capture)
addEventListener('capture-command', (event) => obey((event as CustomEvent<CaptureCommand>).detail))
