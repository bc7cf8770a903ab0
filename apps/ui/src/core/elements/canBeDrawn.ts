const RASTER = /^image\/(?:apng|avif|bmp|gif|jpe?g|png|vnd\.microsoft\.icon|webp|x-icon)\b/i;
/** Bytes. The browser would need longer only to read the rest. */
const LARGEST = 50 * 1024 * 1024;
const STARTING_MS = 15_000;
const LOADING_MS = 1000;
/** Most servers have answered by then. */
const FIRST_ANSWER_MS = 250;
const ANSWER_MS = 2000;

/** Whether its letters show that the address is no SVG's, which alone can take for ever to draw. */
export const isRaster = (address: string): boolean =>
  address.startsWith('data:') && RASTER.test(address.slice('data:'.length));

const within = (time: number, work: Promise<unknown>): Promise<boolean> =>
  new Promise((resolve) => {
    setTimeout(resolve, time, false);
    work.then(() => resolve(true));
  });

const hiddenFrames = new Set<HTMLIFrameElement>();
/** Called when the next frame has loaded, whichever it is. */
const nextLoad = new Set<(value?: unknown) => void>();

/** Frames without rights share a process of their own, which ends with the last of them, whatever it is busy with. */
function openHiddenFrame(html: string) {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', '');
  frame.srcdoc = html;
  frame.tabIndex = -1;
  frame.ariaHidden = 'true';
  frame.className = 'pointer-events-none fixed top-0 left-0 size-24 border-0 opacity-0';
  const loaded = new Promise((resolve) => {
    frame.onload = () => {
      resolve(true);
      for (const tell of nextLoad) tell();
      nextLoad.clear();
    };
  });
  document.body.append(frame);
  hiddenFrames.add(frame);
  return { frame, loaded };
}

function closeFrame(frame: HTMLIFrameElement): void {
  frame.remove();
  hiddenFrames.delete(frame);
}

const readAsDataAddress = (blob: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });

let keeper: ReturnType<typeof openHiddenFrame> | undefined;

/** On a busy machine the process takes seconds to start, which isn't drawing. An empty frame keeps it for the next picture. */
async function startProcess(): Promise<void> {
  if (!keeper || !hiddenFrames.has(keeper.frame)) keeper = openHiddenFrame('');
  await within(STARTING_MS, keeper.loaded);
}

let answer: Promise<boolean> | undefined;

/** While it waits for a server, the process answers; while it draws, it doesn't, and is ended. */
function isAnswering(): Promise<boolean> {
  answer ??= (async () => {
    const { frame } = openHiddenFrame('');
    const isAlive = await within(ANSWER_MS, new Promise((resolve) => nextLoad.add(resolve)));
    if (isAlive) closeFrame(frame);
    else hiddenFrames.forEach(closeFrame);
    answer = undefined;
    return isAlive;
  })();
  return answer;
}

/** All at once, many small pictures keep the process so busy that it seems to draw for ever. */
const PLACES = 4;
let freePlaces = PLACES;
const queue: { places: number; enter: () => void }[] = [];

function letIn(): void {
  for (let next = queue[0]; next && next.places <= freePlaces; next = queue[0]) {
    queue.shift();
    freePlaces -= next.places;
    next.enter();
  }
}

/** Gives back what frees the places again. */
const takePlaces = (places: number) =>
  new Promise<() => void>((resolve) => {
    let taken = places;
    const leave = () => {
      freePlaces += taken;
      taken = 0;
      letIn();
    };
    queue.push({ places, enter: () => resolve(leave) });
    letIn();
  });

/** Draws a picture where it can't freeze the window. */
async function draw(address: string, signal: AbortSignal, places: number): Promise<boolean> {
  const leave = await takePlaces(places);
  await startProcess();
  if (signal.aborted) {
    leave();
    return false;
  }
  const isRemote = !address.startsWith('data:');
  const escaped = address.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
  const { frame, loaded } = openHiddenFrame(
    `<meta name="referrer" content="no-referrer"><img src="${escaped}">`,
  );
  let loadingTime = isRemote ? FIRST_ANSWER_MS : LOADING_MS;
  while (hiddenFrames.has(frame) && !signal.aborted && !(await within(loadingTime, loaded))) {
    loadingTime = LOADING_MS;
    // Others needn't wait for that server, too.
    if ((await isAnswering()) && isRemote) leave();
  }
  const isDrawn = hiddenFrames.has(frame);
  closeFrame(frame);
  leave();
  return isDrawn;
}

let pending = 0;

/** Whether a picture can be put into the page without freezing the window. */
export async function canBeDrawn(address: string, signal: AbortSignal): Promise<boolean> {
  pending += 1;
  try {
    let source = address;
    if (address.startsWith('blob:')) {
      const blob = await (await fetch(address)).blob();
      if (RASTER.test(blob.type)) return true;
      if (blob.size > LARGEST) return false;
      source = await readAsDataAddress(blob);
    }
    if (await draw(source, signal, 1)) return true;
    // Another picture may have kept the process busy.
    return pending > 1 && (await draw(source, signal, PLACES));
  } finally {
    pending -= 1;
    if (pending === 0 && keeper) closeFrame(keeper.frame);
  }
}
