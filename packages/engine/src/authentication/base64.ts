/** The bytes of a text in UTF-8, each as a letter. */
export const bytesOf = (text: string): string =>
  Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte)).join('');

export const base64 = (text: string): string => btoa(bytesOf(text));
