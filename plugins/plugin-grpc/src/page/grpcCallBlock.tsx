import { type GrpcCallType, type GrpcMethod, valueToText } from '@pelmor/sdk';
import type { BlockDefinition, BlockViewProps, PluginContext } from '@pelmor/sdk/ui';
import { useQuery } from '@tanstack/react-query';
import { ChevronDown } from 'lucide-react';

const CALL_TYPES: Record<GrpcCallType, string> = {
  unary: 'Unary',
  server_streaming: 'Server streaming',
  client_streaming: 'Client streaming',
  bidirectional_streaming: 'Bidirectional streaming',
};
const PROTO_FILES = [{ name: 'Proto files', extensions: ['proto'] }];
const NO_METHOD = { package: '', service: '', method: '', callType: 'unary' };

const nameOf = ({ service, method }: { service?: unknown; method?: unknown }) => `${service}/${method}`;
const withoutSpace = (text: string) => text.replace(/\s/g, '');

export function grpcCallBlock({ blocks: kit, transport }: PluginContext): BlockDefinition {
  function MethodRow(properties: BlockViewProps) {
    const { attrs } = properties.node;
    const {
      data: methods,
      error,
      refetch,
    } = useQuery({
      queryKey: ['pelmor-grpc', attrs.protoFilePath],
      queryFn: () => transport.listGrpcMethods(attrs.protoFilePath),
      retry: false,
      staleTime: 0,
      // The file is edited elsewhere.
      refetchOnWindowFocus: true,
    });
    const choose = ({ example, ...chosen }: GrpcMethod, known: GrpcMethod[]) => {
      const untouched = ['', '{}', ...known.map((other) => withoutSpace(other.example))];
      const isUntouched = untouched.includes(withoutSpace(valueToText(attrs.body ?? '')));
      properties.updateAttributes({ ...chosen, ...(isUntouched && { body: example }) });
    };
    const pick = () =>
      kit.pick({
        title: 'Methods',
        placeholder: 'Search methods',
        async load() {
          const { data: all = [] } = await refetch({ throwOnError: true });
          return all.map((method) => ({
            label: nameOf(method),
            hint: method.package,
            badge: CALL_TYPES[method.callType],
            choose: () => choose(method, [...all, ...(methods ?? [])]),
          }));
        },
        onPick: (row) => row.choose(),
      });

    const problem = error?.message ?? (methods && problemOf(attrs, methods));
    const shown = attrs.method ? (
      <span className="truncate font-mono text-text">{nameOf(attrs)}</span>
    ) : (
      'Choose a method'
    );
    return (
      <>
        <div className="flex h-9 items-center border-t border-border-subtle pr-3 pl-1.5 text-ui whitespace-nowrap text-text-muted">
          <div className="whole-parts flex-1 items-center gap-x-2 leading-5">
            {kit.isReadOnly(properties) ? (
              <span className="flex max-w-full px-1.5">{shown}</span>
            ) : (
              <kit.Action aria-haspopup="dialog" className="max-w-full text-ui" onClick={pick}>
                {shown}
                <ChevronDown size={12} className="shrink-0" />
              </kit.Action>
            )}
            {attrs.method && (
              <span className="ml-auto text-sm">{CALL_TYPES[attrs.callType as GrpcCallType]}</span>
            )}
          </div>
        </div>
        {problem && (
          <div
            role="alert"
            className="px-3 pb-2 text-sm wrap-anywhere whitespace-normal text-error select-text"
          >
            {problem}
          </div>
        )}
      </>
    );
  }

  const Above = (properties: BlockViewProps) => (
    <>
      <kit.FilePicker
        filePath={properties.node.attrs.protoFilePath}
        chooseLabel="Import proto file"
        filters={PROTO_FILES}
        readOnly={kit.isReadOnly(properties)}
        onChange={(file) => properties.updateAttributes({ protoFilePath: file?.filePath ?? '' })}
      />
      {properties.node.attrs.protoFilePath && <MethodRow {...properties} />}
    </>
  );

  return {
    node: kit.codeNode({
      name: 'grpc-call',
      attributes: { protoFilePath: '', ...NO_METHOD },
      lang: 'json',
      Above,
      aboveHeight: 76,
      showsCode: ({ attrs }) => Boolean(attrs.protoFilePath || attrs.body),
    }),
    label: 'gRPC Call',
    icon: 'Network',
    slash: {
      word: 'grpc',
      aliases: ['proto', 'rpc'],
      create: (section) => [
        ...(section.some(({ type }) => type.name === 'socket-request')
          ? []
          : [
              {
                type: 'socket-request',
                content: [{ type: 'smethod', content: [{ type: 'text', text: 'GRPC' }] }],
              },
            ]),
        { type: 'grpc-call' },
      ],
    },
    outline: { getPreview: (attributes) => (attributes.method ? nameOf(attributes) : undefined) },
    help: {
      text: [
        'A method of a proto file, and its message as JSON with the field names of that file. `GRPCS` connects with TLS.',
        'Headers and authentication are sent as metadata. Where the client streams, the message is the first text of the editor below the response.',
      ],
      example: 'GRPC localhost:50051\nOrders/Get\n{ "order_id": {{id}} }',
    },
  };
}

function problemOf(attrs: Record<string, unknown>, methods: GrpcMethod[]): string | undefined {
  if (methods.length === 0) return 'This proto file has no service with methods.';
  if (!attrs.method) return undefined;
  const found = methods.find(
    (method) => nameOf(method) === nameOf(attrs) && method.package === (attrs.package ?? ''),
  );
  if (!found) return `${nameOf(attrs)} is no longer in the proto file. Choose another method.`;
  if (found.callType === attrs.callType) return undefined;
  return `The call type of ${nameOf(attrs)} is now "${CALL_TYPES[found.callType]}". Choose the method again.`;
}
