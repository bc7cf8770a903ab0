import { toast } from 'sonner';

/** The same failure at a reload takes the place of its earlier toast. */
export function showPluginFailure(name: string, reason: string): void {
  const title = `The plugin "${name}" could not be loaded`;
  toast.error(title, { id: `${title}: ${reason}`, description: reason, duration: 15_000, closeButton: true });
}
