import { preloadable } from '@pelmor/sdk/ui';
import type { ReactNode } from 'react';
import type { Feature } from '../feature/Feature';
import { useImportDialogStore } from './useImportDialogStore';

const ImportDialog = preloadable(() => import('./ImportDialog'));

const OpenDialog = (): ReactNode => useImportDialogStore((store) => store.open) && <ImportDialog />;

export const importFeature = { items: [{ slot: 'window', View: OpenDialog }] } satisfies Feature;
