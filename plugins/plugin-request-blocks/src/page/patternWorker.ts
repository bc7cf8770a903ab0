addEventListener('message', ({ data: [pattern, text] }: MessageEvent<[string, string]>) => {
  postMessage(new RegExp(pattern).test(text));
});
// The time that starting takes is not the expression's.
postMessage('ready');
