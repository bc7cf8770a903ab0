import type { ReactNode } from 'react';
import { Button } from '../elements/Button';
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '../elements/Dialog';
import { Logo } from '../elements/Logo';
import { useAboutStore } from './useAboutStore';

export function AboutDialog({ version }: { version: string }): ReactNode {
  const { isOpen, setIsOpen } = useAboutStore();
  return (
    <Dialog open={isOpen} onOpenChange={setIsOpen}>
      <DialogContent datatype="no-close" className="max-w-80">
        <DialogHeader>
          <DialogTitle>About Pelmor</DialogTitle>
          <DialogDescription>The version and the rights notice of Pelmor.</DialogDescription>
        </DialogHeader>
        <div className="flex flex-col items-center gap-2 text-center select-text">
          <Logo size={56} label="Pelmor Logo" />
          <h3 className="text-ui font-semibold">Pelmor {version}</h3>
          <p className="text-text-muted">
            Build, test and document web APIs in plain-text documents that live with your project.
          </p>
          <small className="text-xs text-text-muted">
            © {new Date().getFullYear()} the Pelmor authors. MIT licence.
          </small>
        </div>
        <Button look="primary" onClick={() => setIsOpen(false)}>
          OK
        </Button>
      </DialogContent>
    </Dialog>
  );
}
