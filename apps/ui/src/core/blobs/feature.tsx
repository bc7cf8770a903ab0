/*
 * Registers BinaryFileViewer as the editor for documents marked as unsupported; a document without
 * a source passes null.
 */
import type { Feature } from '../feature/Feature';
import { BinaryFileViewer } from './BinaryFileViewer';

export const blobsFeature = {
  editors: [
    {
      accepts: ({ unsupported }) => Boolean(unsupported),
      Editor: ({ document: { source = null, title } }) => <BinaryFileViewer source={source} title={title} />,
    },
  ],
} satisfies Feature;
