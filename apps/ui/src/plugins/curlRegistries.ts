import type { CurlHelper, CurlImporter } from '@pelmor/sdk/ui';
import { Registry } from './Registry';

/** In the order they were registered; the first that takes a command ends its import. */
export const curlImporters = new Set<CurlImporter>();

/** These two by plugin id. */
export const curlHeaderExtenders = new Registry<CurlHelper>();
export const curlAuthParsers = new Registry<CurlHelper>();

export const getCurlHeaderExtenders = () => curlHeaderExtenders.values();
export const getCurlAuthParsers = () => curlAuthParsers.values();
