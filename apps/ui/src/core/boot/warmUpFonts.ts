import { MONO_FONT_STACK } from '../settings/fonts';

/** Finding and decoding the fonts takes half of the first layout. The page has time for it while its code is read. */
export function warmUpFonts(): void {
  const sample = document.createElement('div');
  sample.style.cssText = 'position: fixed; visibility: hidden';
  for (const font of ['400 13px Inter', '500 13px Inter', '600 13px Inter', `13px ${MONO_FONT_STACK}`]) {
    const text = sample.appendChild(document.createElement('span'));
    text.style.font = font;
    text.textContent = 'Pelmor';
  }
  document.body.append(sample);
  sample.getBoundingClientRect();
  sample.remove();
}
