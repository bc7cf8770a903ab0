const WEIGHTS = [0.2126, 0.7152, 0.0722];

/** Near-black or white, whichever stands out more on a colour in hex form; white for any other form. */
export function contrastTextColor(color: string): string {
  const digits = /^#?([\da-f]{3}|[\da-f]{6})$/i.exec(color.trim())?.[1];
  if (!digits) return '#ffffff';
  const hex = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  const luminance = WEIGHTS.reduce((sum, weight, index) => {
    const channel = Number.parseInt(hex.slice(index * 2, index * 2 + 2), 16) / 255;
    return sum + weight * (channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4);
  }, 0);
  return (luminance + 0.05) / 0.05 > 1.05 / (luminance + 0.05) ? '#111111' : '#ffffff';
}
