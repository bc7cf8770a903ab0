import { createRequire } from 'node:module';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { defineBuildSettings } from '../../scripts/defineBuildSettings.mjs';

/**
 * Has the browser read the window's code and font together with the document, not after what needs them. With
 * the font at hand, no other one is loaded for the first paint.
 */
const readWindowEarly: Plugin = {
  name: 'read-window-early',
  transformIndexHtml: {
    order: 'post',
    handler: (_html, { bundle = {} }) => {
      const files = Object.values(bundle);
      const needed = new Set(
        files.flatMap(({ type, name = '', fileName }) =>
          type === 'chunk' && name === 'renderWindow' ? fileName : [],
        ),
      );
      for (const fileName of needed) {
        const file = bundle[fileName];
        if (file?.type !== 'chunk' || file.isEntry) continue;
        for (const imported of [...file.imports, ...(file.viteMetadata?.importedCss ?? [])])
          needed.add(imported);
      }
      return files.flatMap(({ fileName }) => {
        const isFont = /(inter-latin-[456]00|jetbrains-mono-latin-400)-normal-.*woff2$/.test(fileName);
        if (!isFont && !needed.has(fileName)) return [];
        const rel = fileName.endsWith('.css') ? 'stylesheet' : 'modulepreload';
        const kind = isFont ? { rel: 'preload', as: 'font', type: 'font/woff2' } : { rel };
        return {
          tag: 'link',
          attrs: { ...kind, crossorigin: true, href: `./${fileName}` },
          injectTo: 'head',
        };
      });
    },
  },
};

export default defineConfig({
  root: import.meta.dirname,
  base: './',
  define: defineBuildSettings,
  plugins: [react(), tailwindcss(), readWindowEarly],
  // Its version for browsers needs a page, which workers that read documents don't have.
  resolve: {
    alias: {
      'decode-named-character-reference': createRequire(import.meta.url).resolve(
        'decode-named-character-reference',
      ),
    },
  },
  build: {
    outDir: 'dist',
    // Open windows still read the screens of their own build.
    emptyOutDir: false,
    target: 'chrome120',
    assetsInlineLimit: 0,
    // The start is one chunk on purpose: each further file costs it a request.
    chunkSizeWarningLimit: 1700,
    rolldownOptions: {
      onLog(level, log, tell) {
        // Packages that can also read files are only given texts here.
        if (!log.message.includes('externalized for browser compatibility')) tell(level, log);
      },
    },
  },
  server: { host: '127.0.0.1' },
});
