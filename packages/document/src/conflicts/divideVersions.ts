import { type DividedDocument, divideDocument, type Section, separateStart } from './documentPieces';
import { mapVersions, type Versions } from './mergeChange';

interface DividedVersions {
  documents: Versions<DividedDocument>;
  sections: Versions<Section[]>;
  isWindows: boolean;
}

/** Cuts the versions of a document in one way, so that their pieces can be paired. */
export function divideVersions(texts: Versions<string>): DividedVersions {
  // With line ends of both kinds, each line keeps its own.
  const isWindows =
    texts.some((text) => text.includes('\r\n')) && !texts.some((text) => /(?<!\r)\n/.test(text));
  // A save makes one block of a list that markdown can't hold.
  const hasWholeList = texts.some((text) => /^type: \w+List\r?$/m.test(text));
  const documents = mapVersions(texts, (text) => {
    const plain = text.replace(/^\uFEFF/, '');
    return divideDocument(isWindows ? plain.replaceAll('\r\n', '\n') : plain, !hasWholeList);
  });
  // A request has an address.
  const [hadRequest, ...haveRequests] = mapVersions(documents, ({ sections }) =>
    sections[0]?.some(({ text }) => /^ *- type: \w*url$/m.test(text)),
  );
  // What two people have written above the first request of each belongs to that.
  const titles = hadRequest ? undefined : documents[0].sections[0]?.slice(1).length;
  const sections = mapVersions(documents, ({ sections }) =>
    hadRequest || haveRequests.every(Boolean) ? separateStart(sections, titles) : sections,
  );
  return { documents, sections, isWindows };
}
