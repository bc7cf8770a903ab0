import type { CoreConnection } from './CoreConnection';

/**
 * Zooms by a viewport tag, which the browser is started to obey: the page is laid out in fewer or more pixels than it
 * covers. Unlike under an emulated scale, drags keep their true positions; unlike the browser's own zoom, no bubble shows.
 * Our pages bring no such tag themselves: one without `minimum-scale` makes the viewport four times the window's size.
 */
export function followZoom(connection: CoreConnection): void {
  const tag = Object.assign(document.createElement('meta'), { name: 'viewport' });
  connection.on('shell:zoom', (factor: number) => {
    tag.content = ['initial', 'minimum', 'maximum'].map((limit) => `${limit}-scale=${factor}`).join();
    document.head.append(tag);
  });
}
