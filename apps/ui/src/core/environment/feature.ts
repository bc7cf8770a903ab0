import type { Feature } from '../feature/Feature';
import { clearDeletedEnvironment } from './clearDeletedEnvironment';

export const environmentFeature = { start: clearDeletedEnvironment } satisfies Feature;
