// msgpackr makes its one decoder when it is imported, which must be after this module. A plain decoder drops the
// byte-order mark that a text begins with, and the text would no longer be that of its file.
globalThis.TextDecoder = class extends TextDecoder {
  constructor() {
    super('utf-8', { ignoreBOM: true });
  }
};
