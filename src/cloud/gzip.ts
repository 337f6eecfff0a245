/** Texts packed with gzip. */

export const gzip = (text: string): Promise<ArrayBuffer> =>
  new Response(new Blob([text]).stream().pipeThrough(new CompressionStream("gzip"))).arrayBuffer();

/** Stops after `most` bytes: a small file from a stranger can unpack into more than any device holds. */
export function gunzip(bytes: BufferSource, most = Number.POSITIVE_INFINITY): Promise<string> {
  let size = 0;
  const limit = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(chunk, output) {
      size += chunk.length;
      if (size > most) throw new Error(`More than ${most} bytes were packed.`);
      output.enqueue(chunk);
    },
  });
  const unpacked = new Blob([bytes]).stream().pipeThrough(new DecompressionStream("gzip")).pipeThrough(limit);
  return new Response(unpacked).text();
}
