/** Whether markdown sees nothing but blank lines here; a no-break space, for one, is text. */
export function isBlankText(text: string): boolean {
  return !/[^ \t\r\n]/.test(text);
}
