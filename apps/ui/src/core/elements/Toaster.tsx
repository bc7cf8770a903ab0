import type { ReactNode } from 'react';
import { Toaster as Toasts } from 'sonner';
import { create } from 'zustand';

const useLift = create<number>()(() => 0);

/** For a screen with buttons along its lower edge. Gives back what lowers the toasts again. */
export function raiseToasts(): () => void {
  useLift.setState(36);
  return () => useLift.setState(0);
}

/** Where toasts show: `toast` of `sonner` makes them. */
export function Toaster(): ReactNode {
  const bottom = 32 + useLift();
  return (
    <Toasts
      position="bottom-right"
      offset={{ bottom, right: 32 }}
      mobileOffset={{ bottom, left: 16, right: 16 }}
      visibleToasts={4}
      toastOptions={{
        classNames: {
          // One that slid in or out would take the clicks on what lies along the lower edge.
          toast:
            '!rounded !border !border-border !bg-overlay !text-text !text-ui !shadow-lg !shadow-ui-shadow !font-sans data-[mounted=false]:![--y:translateY(0)] data-[removed=true]:!pointer-events-none',
          title: 'max-h-32 overflow-y-auto select-text wrap-anywhere !font-medium',
          description:
            'max-h-48 overflow-y-auto select-text whitespace-pre-line wrap-anywhere !text-text-muted',
          actionButton: '!bg-button-primary !text-bg',
          closeButton: '!border-border !bg-overlay !text-text-muted',
          error: '[&_[data-icon]]:text-icon-error',
          warning: '[&_[data-icon]]:text-icon-warning',
          success: '[&_[data-icon]]:text-icon-success',
          info: '[&_[data-icon]]:text-icon-info',
        },
      }}
    />
  );
}
