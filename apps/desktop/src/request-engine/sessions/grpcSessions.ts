/*
 * Turns a resolved gRPC request into a session in two steps. The first checks the configuration,
 * settles where the proto file lies and keeps a session in a table under a fresh id; the reply
 * carries that id. The second step belongs to the IPC handlers, which take the id, look the
 * session up in the same table and pass the work on to it. A session that is over counts as
 * missing for them, though connecting to it can still replay its history. Listing methods needs no
 * session.
 */
import { existsSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import { grpcChannels, type SecureRequestReply, type UserSettings } from '@pelmor/contract';
import { buildDispatcher, type Handoff } from '@pelmor/engine/node';
import type { ShellPage } from '@pelmor/shell';
import { registerChannels } from '../../ipc/registerChannels';
import { currentScope } from '../requestScope';
import { GrpcSession, NOT_CONNECTED, NOT_FOUND } from './GrpcSession';
import { grpcTarget } from './grpcClient';
import { broadcastToWindows } from './SessionHistory';
import { newSessionId, SessionTable } from './SessionTable';

const CALL_TYPES = ['unary', 'server_streaming', 'client_streaming', 'bidirectional_streaming'];

const sessions = new SessionTable<GrpcSession>();

/**
 * A session can be over and still be in the table, so a plain lookup isn't enough before driving
 * it. Callers get undefined both for an unknown id and for a finished session.
 */
function runningSession(grpcId: string): GrpcSession | undefined {
  const session = sessions.get(grpcId);
  return session?.isOver ? undefined : session;
}

/** Nothing for an absolute path that is found neither as it stands nor below the project. */
function resolveProtoPath(path: string, projectFolder?: string | null): string | undefined {
  // Without a project there is nothing to resolve against, so the path goes on as written,
  // unchecked.
  if (!projectFolder) return path;
  const inProject = join(projectFolder, path);
  // A relative path is joined without a look at the disk; an absent file shows when it is loaded.
  // An absolute path is tried as it stands first, then below the project: "/protos/a.proto" in
  // "/work/shop" becomes "/work/shop/protos/a.proto" if just that one exists.
  return isAbsolute(path) ? [path, inProject].find(existsSync) : inProject;
}

const protoNotFound = (path: string) =>
  `Proto file not found: "${path}". This is an absolute path to a file outside the project, so it only works on the system it was selected on. If you're opening this project on a different machine, re-select the proto file ("Remove" then "Import proto file") on this system.`;

/** Checks a request and keeps it as a session; nothing is connected yet. */
export function prepareGrpcSession(
  { requestState: { grpc }, resolvedUrl, resolvedHeaders, resolvedBody }: Handoff,
  settings: UserSettings,
  projectFolder: string | undefined,
  page: ShellPage,
): SecureRequestReply {
  // Refusals are returned, not thrown, and come before the session is added, so a refused request
  // leaves nothing in the table.
  const refuse = (statusText: string, error: string) =>
    ({ status: 0, statusText, error, protocol: 'grpc' }) as const;
  if (!grpc) return refuse('grpc-config-missing', 'gRPC configuration not found in request');
  const { service, method, callType, protoFilePath = '' } = grpc;
  if (!service || !method || !callType)
    return refuse(
      'grpc-incomplete-config',
      'Missing required gRPC configuration (service, method, or callType)',
    );
  if (!CALL_TYPES.includes(callType)) return refuse('grpc-error', `Unknown call type: ${callType}`);
  const protoPath = resolveProtoPath(protoFilePath, projectFolder);
  if (protoPath === undefined) return refuse('grpc-proto-not-found', protoNotFound(protoFilePath));

  const url = new URL(resolvedUrl);
  // Shared by the session's configuration and the reply, so both name the same call. A request
  // without a package gets the empty text.
  const called = { package: grpc.package ?? '', service, method, callType };
  const metadata = Object.entries(resolvedHeaders).map(([key, value]) => ({ key, value }));
  const grpcId = newSessionId();
  const config = { ...called, url, protoFilePath: protoPath, metadata, settings };
  // The session gets a callback that removes its own entry, so it can leave the table without
  // knowing of it.
  sessions.add(grpcId, new GrpcSession(grpcId, config, () => sessions.delete(grpcId)), page);
  // The reply shows the proto path as the request wrote it, while the session holds the resolved
  // one.
  return {
    ok: true,
    grpcId,
    protocol: 'grpc',
    requestMeta: {
      ...called,
      url: resolvedUrl,
      target: grpcTarget(url),
      protoFilePath,
      headers: metadata,
      body: resolvedBody,
      proxy: buildDispatcher(settings, resolvedUrl).proxyInfo,
    },
  };
}

export function registerGrpcChannels(): void {
  registerChannels(grpcChannels, {
    'grpc:connect': (_event, grpcId) => {
      const session = runningSession(grpcId);
      if (session) return session.connect();
      // A finished session that is still in the table replays its history instead. The error is
      // broadcast when the id is unknown or the replay reports nothing; the answer is a failure
      // either way.
      if (!sessions.get(grpcId)?.history.replay())
        broadcastToWindows('grpc-stream-error', {
          grpcId,
          error: 'gRPC session not found or has been cleaned up',
          code: 'SESSION_NOT_FOUND',
          details: 'Session expired or cleaned up',
        });
      return { ok: false, error: 'gRPC session not found' };
    },
    'grpc:send': (_event, grpcId, payload) => {
      const session = runningSession(grpcId);
      if (session) return session.send(payload);
      broadcastToWindows('grpc-stream-error', { grpcId, error: NOT_CONNECTED });
      return { ok: false, error: NOT_CONNECTED };
    },
    'grpc:end': (_event, grpcId) => runningSession(grpcId)?.end() ?? NOT_FOUND,
    'grpc:cancel': (_event, grpcId) => runningSession(grpcId)?.cancel() ?? NOT_FOUND,
    'grpc:close': (_event, grpcId) => {
      // Looked up before closing, because the answer depends on whether a session was running at
      // that moment.
      const session = runningSession(grpcId);
      session?.close();
      return session ? { ok: true } : NOT_FOUND;
    },
    'grpc:listMethods': async (event, path) => {
      // No session exists yet when methods are listed, so the project folder comes from the scope
      // of the calling page.
      const found = resolveProtoPath(path, currentScope(event).projectFolder);
      if (found === undefined) throw new Error(protoNotFound(path));
      return (await import('./protoFiles')).listGrpcMethods(found);
    },
  });
}
