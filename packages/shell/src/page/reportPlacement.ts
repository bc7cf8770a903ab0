import type { CoreConnection } from './CoreConnection';

/** Tells the core about the window's focus, its place and the display that it is on. */
export function reportPlacement(connection: CoreConnection): void {
  const tellFocus = () => connection.send('shell:focus', [document.hasFocus()]);
  connection.on('shell:askFocus', tellFocus);
  addEventListener('focus', tellFocus);
  addEventListener('blur', tellFocus);

  let last = '';
  const look = () => {
    const {
      availLeft = 0,
      availTop = 0,
      availWidth,
      availHeight,
    } = screen as Screen & {
      availLeft?: number;
      availTop?: number;
    };
    const workArea = { x: availLeft, y: availTop, width: availWidth, height: availHeight };
    const now = [
      screenX,
      screenY,
      outerWidth,
      outerHeight,
      document.visibilityState,
      ...Object.values(workArea),
    ].join();
    if (now === last) return;
    last = now;
    connection.send('shell:placed', [workArea]);
  };
  addEventListener('resize', look);
  document.addEventListener('visibilitychange', look);
  // The browser has no event for a window that moves. A window that closes is asked for its place once more.
  addEventListener('blur', look);
  document.documentElement.addEventListener('pointerenter', look);
  connection.on('shell:ping', look);
  look();
  tellFocus();
}
