import type { DocumentJson } from '@pelmor/contract';
import { expandLinkedBlocksInDoc as expand } from '@pelmor/document';
import { getExtensionsAndSchema } from '../../core/editors/pelmor/usePelmorExtensionsAndSchema';
import { fetchProjects } from '../../core/project/useProjects';
import { projectFileReader } from '../../core/request-engine/run/readSections';

/** Reads the sources in the active project, always afresh. A link that can't be followed stays as it is. */
export async function expandLinkedBlocksInDoc(document: DocumentJson): Promise<DocumentJson> {
  const { activeProject } = await fetchProjects();
  return expand(document, {
    schema: getExtensionsAndSchema().memoizedSchema,
    reader: projectFileReader(activeProject),
  });
}
