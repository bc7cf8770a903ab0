const randomSectionNames = `
Async Axolotl, Authenticated Armadillo, Atomic Albatross, Awaited Anteater, Batched Badger,
Buffered Bison, Binary Beaver, Bundled Baboon, Cached Capybara, Chunked Chinchilla, Compiled Cougar,
Concurrent Crane, Debounced Dingo, Decoded Dolphin, Deferred Donkey, Dynamic Dormouse, Encoded Emu,
Encrypted Eel, Escaped Elk, Elastic Egret, Fetched Ferret, Flushed Flamingo, Filtered Falcon,
Federated Finch, Gzipped Gecko, Generic Gazelle, Global Gibbon, Guarded Goose, Hashed Heron,
Headless Hedgehog, Hydrated Hippo, Hosted Hamster, Indexed Iguana, Immutable Ibis, Inlined Impala,
Joined Jackal, Jittered Jaguar, Journaled Jellyfish, Keyed Koala, Kernel Kiwi, Keepalive Kestrel,
Logged Lemur, Linked Lynx, Looped Lobster, Local Leopard, Mocked Meerkat, Merged Marmot, Minified Moose,
Mapped Manatee, Nested Narwhal, Nullable Newt, Native Nightingale, Offline Otter, Optional Ocelot,
Ordered Octopus, Overloaded Owl, Paginated Panda, Parsed Pelican, Proxied Puffin, Patched Platypus,
Queued Quokka, Queried Quail, Routed Raccoon, Recursive Raven, Retried Reindeer, Redirected Rhino,
Streamed Salmon, Signed Sloth, Stateless Stork, Sharded Shrimp, Throttled Toucan, Typed Tapir,
Tunneled Turtle, Threaded Tiger, Uploaded Urchin, Unsigned Urial, Versioned Vole, Validated Vulture,
Virtual Viper, Wrapped Walrus, Wired Wombat, Watched Weasel, Weighted Whale, Yanked Yellowtail,
Yielded Yak, Zoned Zebu, Zipped Zebra, Zeroed Zebrafish, Idempotent Phoenix, Polymorphic Kraken,
Distributed Dragon, Serialized Sphinx, Reactive Griffin, Parallel Hydra, Portable Pegasus,
Modular Minotaur, Composable Chimera, Sandboxed Basilisk, Unique Unicorn, Clustered Centaur,
Ephemeral Yeti, Persistent Golem, Evented Cyclops, Lazy Payload, Eager Endpoint, Silent Header,
Fearless Fetch, Midnight Token, Rogue Cookie, Golden Gateway, Restless Socket, Cosmic Query,
Stubborn Cache, Velvet Proxy, Thundering Webhook, Frozen Session, Daring Redirect, Electric Schema,
Ancient Cursor, Blazing Route, Secret Parameter, Noble Response, Stormy Stream, Lonely Packet,
Crimson Callback, Mighty Mutation, Phantom Port, Humble Heartbeat, Savage Backoff, Neon Resolver,
Captain Webhook, Sergeant Stacktrace, Major Refactor, Professor Payload, Detective Deadlock,
Baron von Buffer, The Unauthenticated, Return of the 404, Revenge of the Null, One More Deploy,
Works on My Machine, Gone with the Cache, Lord of the Pings, Back to the Feature, The Codefather,
Off by One, 418 I'm a Teapot, Lost in Transaction, Raiders of the Lost Arg, A Few Good Headers,
Catch Me If You Throw, Race Condition Rodeo, NaN of Your Business, Some Like It Hotfixed,
The Great Escape Character, Always the DNS, Friday Release, Pinged Penguin, Synced Seahorse, Forked Fox,
Rebased Rabbit, Traced Tortoise, Polled Porcupine, Committed Camel, Linted Llama, Staged Squirrel,
Booted Buffalo, Deployed Duck, Mounted Mongoose, Tagged Trout, Haunted Handshake, Forbidden Frequency,
Bashful Backend, Curious Cluster, Dizzy Daemon, Elegant Exception, Gallant Gateway, Jolly Job,
Lucky Lambda, Mellow Middleware, Nimble Namespace, Patient Pipeline, Quiet Quorum, Sleepy Server,
Tidy Timeout, Valiant Variable, Wandering Worker, Yielding Yeti
`
  .split(',')
  .map((name) => name.trim());

/** A name for a new section that none of the existing ones has. */
export function generateSectionName(existing: string[] = []): string {
  const used = new Set(existing.map((name) => name.toLowerCase()));
  const free = randomSectionNames.filter((name) => !used.has(name.toLowerCase()));
  return free[Math.floor(Math.random() * free.length)] ?? `Request ${existing.length + 1}`;
}
