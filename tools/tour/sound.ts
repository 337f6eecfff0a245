/** A soft note for every press, so that the film can be followed by ear: a WAV file with one channel. */
const RATE = 44_100;
const RINGS = 1.4;
/** Notes that sound well in any order. */
const SCALE = [392, 440, 523.25, 587.33, 659.25, 783.99];

export function soundOf(presses: readonly number[], seconds: number): Buffer {
  const samples = new Float64Array(Math.ceil(seconds * RATE));
  presses.forEach((start, index) => {
    const note = SCALE[(index * 2 + Math.floor(index / 3)) % SCALE.length]!;
    const first = Math.round(start * RATE);
    for (let i = 0; i < RINGS * RATE && first + i < samples.length; i++) {
      const time = i / RATE;
      const fade = Math.min(1, time / 0.004) * Math.exp(-4.5 * time);
      const tone =
        Math.sin(2 * Math.PI * note * time) + 0.25 * Math.sin(4 * Math.PI * note * time) * Math.exp(-9 * time);
      samples[first + i]! += 0.2 * fade * tone;
    }
  });
  const file = Buffer.alloc(44 + 2 * samples.length);
  file.write("RIFF", 0);
  file.writeUInt32LE(file.length - 8, 4);
  file.write("WAVEfmt ", 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(RATE, 24);
  file.writeUInt32LE(2 * RATE, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write("data", 36);
  file.writeUInt32LE(2 * samples.length, 40);
  samples.forEach((sample, i) => {
    file.writeInt16LE(Math.round(32_767 * Math.max(-1, Math.min(1, sample))), 44 + 2 * i);
  });
  return file;
}
