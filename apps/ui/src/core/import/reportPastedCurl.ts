import { toast } from 'sonner';
import { showFailure } from '../elements/showFailure';
import { focusMainPanel } from '../focus/focusMainPanel';
import { cachedProject } from '../project/useAppState';
import { moveCurlValues } from './moveCurlValues';
import { parseCurlPreview, type RequestPreview } from './parseCurlPreview';

const DURATION_MS = 4000;
const OFFER_DURATION_MS = 20_000;
const SHOWN_NAMES = 6;

/** Puts the request of another command in the place of the pasted one; false when that is no longer there. */
type Replace = (curl: string) => boolean;

async function moveSecrets(preview: RequestPreview, replace: Replace): Promise<void> {
  const moved = await moveCurlValues(preview, true);
  if (replace(moved)) toast.success('The secrets are in your environment, and stay out of commits');
  else
    toast.warning('The request was changed or closed meanwhile, and still holds its secrets', {
      description: 'They are in your environment too. Write the names of these variables in their place.',
      duration: OFFER_DURATION_MS,
      closeButton: true,
    });
}

/** Says what of a pasted command got lost and what it holds that no commit should, and offers to move that. */
export function reportPastedCurl(curl: string, notes: string[], replace: Replace): void {
  const preview = parseCurlPreview(curl);
  const names = 'error' in preview ? [] : [...new Set(preview.secrets.map(({ label }) => label))];
  if ('error' in preview || names.length === 0) {
    if (notes.length > 0) toast.warning(notes.join(' '), { duration: DURATION_MS, closeButton: true });
    return;
  }
  const more = names.length > SHOWN_NAMES ? ` and ${names.length - SHOWN_NAMES} more` : '';
  const project = cachedProject();
  toast.warning(`The document now holds secrets: ${names.slice(0, SHOWN_NAMES).join(', ')}${more}`, {
    description: ['A commit would take them along, but not the secrets of your environment.', ...notes].join(
      ' ',
    ),
    duration: OFFER_DURATION_MS,
    closeButton: true,
    action: {
      label: 'Move them there',
      onClick() {
        // The focus would go with the message.
        focusMainPanel();
        // The variables of another project are no place for them.
        if (cachedProject() !== project) return;
        moveSecrets(preview, replace).catch((failure) => {
          showFailure("The secrets couldn't be moved")(failure);
          // They can be, once another environment is chosen.
          reportPastedCurl(curl, [], replace);
        });
      },
    },
  });
}
