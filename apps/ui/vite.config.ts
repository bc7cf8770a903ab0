import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

/**
 * Has the browser read the window's code and font together with the document, not after what needs them. With
 * the font at hand, no other one is loaded for the first look.
 */
const readWindowEarly: Plugin = {
  name: 'read-window-early',
  transformIndexHtml: {
    order: 'post',
    handler: (_html, { bundle = {} }) =>
      Object.values(bundle).flatMap(({ type, name, fileName }) => {
        const isCode = type === 'chunk' && name === 'renderWindow';
        if (!isCode && !/inter-latin-[45]00-normal-.*woff2$/.test(fileName)) return [];
        const kind = isCode ? { rel: 'modulepreload' } : { rel: 'preload', as: 'font', type: 'font/woff2' };
        return {
          tag: 'link',
          attrs: { ...kind, crossorigin: true, href: `./${fileName}` },
          injectTo: 'head',
        };
      }),
  },
};

export default defineConfig({
  root: import.meta.dirname,
  base: './',
  envPrefix: 'PELMOR_',
  plugins: [react(), tailwindcss(), readWindowEarly],
  build: {
    outDir: 'dist',
    // Open windows still read the screens of their own build.
    emptyOutDir: false,
    target: 'chrome120',
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 1000,
    rolldownOptions: {
      onLog(level, log, tell) {
        // Packages that can also read files are only given texts here.
        if (!log.message.includes('externalized for browser compatibility')) tell(level, log);
      },
    },
  },
  server: { host: '127.0.0.1' },
});
