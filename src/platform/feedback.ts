/** Short signs that something was done, for a user who looks elsewhere. */
export interface Feedback {
  vibrate(): void
  beep(): void
}

let sound: AudioContext | undefined

export const feedback: Feedback = {
  vibrate() {
    navigator.vibrate?.(60)
  },
  beep() {
    sound ??= new AudioContext()
    const tone = new OscillatorNode(sound, { frequency: 1800 })
    const now = sound.currentTime
    tone.connect(new GainNode(sound, { gain: 0.1 })).connect(sound.destination)
    tone.start(now)
    tone.stop(now + 0.08)
  },
}
