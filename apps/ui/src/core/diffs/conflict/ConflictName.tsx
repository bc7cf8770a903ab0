import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { fileName } from '../../helpers/paths';

export const ConflictName = ({
  file,
  color = 'text-warning',
}: {
  file: string;
  color?: string;
}): ReactNode => (
  <>
    <TriangleAlert size={14} className={`shrink-0 ${color}`} />
    <span title={file} className="max-w-50 truncate font-medium">
      {fileName(file)}
    </span>
  </>
);
