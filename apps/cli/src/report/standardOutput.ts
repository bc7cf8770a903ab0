/** Whatever plugins and libraries print from now on goes to standard error. */
export function reserveStandardOutput(): (text: string) => Promise<void> {
  const print = writeTo(process.stdout);
  process.stdout.write = process.stderr.write.bind(process.stderr);
  return print;
}

export function writeTo(stream: NodeJS.WriteStream): (text: string) => Promise<void> {
  const write = stream.write.bind(stream);
  return (text) =>
    new Promise((resolve, reject) =>
      write(text, (error) => {
        const readerLeft = error && 'code' in error && error.code === 'EPIPE';
        if (error && !readerLeft) reject(error);
        else resolve();
      }),
    );
}
