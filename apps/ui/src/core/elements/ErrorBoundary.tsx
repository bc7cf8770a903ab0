import { Component, type ErrorInfo, type ReactNode } from 'react';
import { findPluginIn, findPluginRecord, findThrower } from '../cache/findPlugin';
import { ApplicationErrorScreen, ComponentErrorCard, PluginErrorScreen } from './ErrorFallbacks';
import { errorReport } from './errorReport';

export interface CaughtError {
  error: Error | null;
  errorInfo: ErrorInfo | null;
  reset: () => void;
}

interface ErrorBoundaryProps {
  children: ReactNode;
  level?: 'app' | 'plugin' | 'component';
  onError?: (error: Error, errorInfo: ErrorInfo) => void;
  fallback?: ReactNode;
  fallbackRender?: (caught: CaughtError) => ReactNode;
  /** A change of it clears a shown error. */
  resetKey?: unknown;
}

interface ErrorBoundaryState {
  hasError: boolean;
  error: Error | null;
  errorInfo: ErrorInfo | null;
  copied: boolean;
}

const NO_ERROR: ErrorBoundaryState = { hasError: false, error: null, errorInfo: null, copied: false };
const COPIED_SHOWN_MS = 2000;
const FALLBACKS = { app: ApplicationErrorScreen, plugin: PluginErrorScreen, component: ComponentErrorCard };

/** Keeps a failing part from taking the rest of the window with it. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state = NO_ERROR;
  private copiedTimer: ReturnType<typeof setTimeout> | undefined;

  static getDerivedStateFromError(thrown: unknown): Partial<ErrorBoundaryState> {
    return { hasError: true, error: thrown instanceof Error ? thrown : new Error(String(thrown)) };
  }

  override componentDidCatch(error: Error, errorInfo: ErrorInfo): void {
    const { level = 'component', onError } = this.props;
    console.error(`[ErrorBoundary:${level}] Caught error:`, error);
    console.error(`[ErrorBoundary:${level}] Component stack:`, errorInfo.componentStack);
    this.setState({ errorInfo });
    onError?.(error, errorInfo);
  }

  override componentDidUpdate(previous: ErrorBoundaryProps): void {
    if (this.state.hasError && previous.resetKey !== this.props.resetKey) this.handleReset();
  }

  override componentWillUnmount(): void {
    clearTimeout(this.copiedTimer);
  }

  handleReset = (): void => this.setState(NO_ERROR);

  handleReload = (): void => window.location.reload();

  copyErrorDetails = async (): Promise<void> => {
    await navigator.clipboard.writeText(errorReport(this.state.error, this.state.errorInfo));
    this.setState({ copied: true });
    clearTimeout(this.copiedTimer);
    this.copiedTimer = setTimeout(() => this.setState({ copied: false }), COPIED_SHOWN_MS);
  };

  override render(): ReactNode {
    const { children, fallback, fallbackRender, level = 'component' } = this.props;
    const { hasError, error, errorInfo, copied } = this.state;
    if (!hasError) return children;
    if (fallback !== undefined) return fallback;
    if (fallbackRender) return fallbackRender({ error, errorInfo, reset: this.handleReset });
    const Fallback = FALLBACKS[level];
    const culprit = findThrower(error) ?? findPluginIn(errorInfo?.componentStack);
    return (
      <Fallback
        error={error}
        plugin={culprit && (findPluginRecord(culprit)?.name || culprit)}
        copied={copied}
        onCopy={this.copyErrorDetails}
        onReset={this.handleReset}
        onReload={this.handleReload}
      />
    );
  }
}

export function AppErrorBoundary({ children }: { children: ReactNode }): ReactNode {
  return <ErrorBoundary level="app">{children}</ErrorBoundary>;
}
