/** The plugins' build packs such a module, with all that it imports, for a worker of its own. */
declare module '*?startWorker' {
  export default function startWorker(): Promise<Worker>;
}
