import { findNodes } from '@pelmor/sdk';
import type { PluginContext, SectionView } from '@pelmor/sdk/ui';
import { missingUrl, readRestRequest, requestContainers } from '../shared/readRestRequest';

export const severalRequests = 'A section takes one request. Put /new-request between these to send them.';

/** Adds the address and the body of a section's HTTP request. */
export function registerSending(context: PluginContext): void {
  context.onBuildRequest((request, section) => {
    const built = readRestRequest(section.getJSON());
    if (!built) return request;
    if (requestContainers.flatMap((type) => findNodes(section.getJSON(), type)).length > 1)
      return { errorMessage: severalRequests };
    if (!built.url) focusAddress(section);
    const { contentType = 'none', bodyParams = [], ...rest } = built;
    const errorMessage = built.url ? undefined : missingUrl;
    return {
      ...request,
      ...rest,
      content_type: contentType,
      body_params: bodyParams,
      protocolType: 'rest',
      errorMessage,
    };
  });
}

/** A request that is linked or inherited isn't in the document, and leaves the cursor where it is. */
function focusAddress(section: SectionView): void {
  const uids = section.getJSON().content.map(({ attrs }) => attrs?.uid);
  section.state.doc.forEach((block, pos) => {
    if (block.lastChild?.type.name === 'url' && uids.includes(block.attrs.uid))
      section.commands.focus(pos + block.nodeSize - 2);
  });
}
