/*
 * Asks for confirmation before a project's MCP registration is removed. It holds no state of its
 * own: the caller decides through `open` whether it shows, and learns of the choice through the
 * two callbacks.
 */
import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogTitle,
} from '../elements/AlertDialog';
import { Button } from '../elements/Button';

interface DisableMcpDialogProps {
  open: boolean;
  /** The caller closes the dialog, once it has worked. */
  onConfirm: () => void;
  /**
   * Called for any request to close that the dialog reports, not just for the Cancel button.
   */
  onCancel: () => void;
}

/**
 * `onOpenChange` passes on only a change to closed. Disable is an ordinary button that calls
 * `onConfirm` alone, so the dialog stays up while the work runs or if it fails.
 */
export function DisableMcpDialog({ open, onConfirm, onCancel }: DisableMcpDialogProps): ReactNode {
  return (
    <AlertDialog open={open} onOpenChange={(next) => next || onCancel()}>
      <AlertDialogContent className="max-w-96">
        <AlertDialogTitle className="flex items-center gap-2 text-base">
          <TriangleAlert size={16} className="text-icon-warning" />
          Disable MCP for this project?
        </AlertDialogTitle>
        <AlertDialogDescription>
          This removes Claude Code's MCP registration for this project only — its entry in this project's{' '}
          <code className="font-mono">.mcp.json</code>. Codex and any installed skills aren't project-specific
          and are left untouched.
        </AlertDialogDescription>
        <AlertDialogFooter>
          <AlertDialogCancel>Cancel</AlertDialogCancel>
          <Button look="danger" onClick={onConfirm}>
            Disable
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
