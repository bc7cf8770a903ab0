/*
 * Renders a fixed help text on capturing values from a response and using them in later requests.
 * RuntimeVariablesHelp lays out the page, with Topic for each titled part and Codes for
 * expressions within a sentence. It has no state and evaluates none of the expressions it shows,
 * so a change to their syntax has to be carried over here by hand.
 */
import type { ReactNode } from 'react';

/**
 * The dollar sign stands behind the braces, so the template literal interpolates nothing and the
 * text stays as written. Line breaks and column spacing count, because it is shown in a pre
 * element. With the response above, currentUserId becomes 42 and the later request goes to
 * /users/42.
 */
const EXAMPLE = `Response of the login:
{ "token": "eyJhbGciOi…", "userId": 42 }

Key             Value
authToken       {{$res.body.token}}
currentUserId   {{$res.body.userId}}

In a later request:
GET /users/{{process.currentUserId}}
Authorization: Bearer {{process.authToken}}`;

/**
 * Titles are h4 because they sit below the h3 of the page.
 */
function Topic({ title, children }: { title: string; children: ReactNode }): ReactNode {
  return (
    <section className="space-y-1">
      <h4 className="font-semibold">{title}</h4>
      {children}
    </section>
  );
}

/**
 * Each text is also its React key, so the texts of one list must differ. The comma goes before
 * every item but the first: two items read "a, b".
 */
function Codes({ of }: { of: string[] }): ReactNode {
  return of.map((text, index) => (
    <span key={text}>
      {index > 0 && ', '}
      <code className="font-mono text-sm text-accent">{text}</code>
    </span>
  ));
}

/**
 * Expressions are passed as strings, since JSX would take bare braces for code. The explicit {' '}
 * keeps the space before a code at a line end, which JSX would otherwise drop with the line break.
 */
export function RuntimeVariablesHelp(): ReactNode {
  return (
    <div className="space-y-3">
      <h3 className="text-lg font-semibold">Runtime Variables (Pelm Block)</h3>
      <p>
        Capture values from a request's own response, such as an auth token or the id of a created record, and
        use them in later requests.
      </p>
      <Topic title="How It Works">
        <p>
          The Key column names the variable. The Value column holds a capture expression, not a literal: it
          points at the response, or at the request just sent. Refer to a captured value as{' '}
          <Codes of={['{{process.variable_name}}']} />. Without the prefix "process.", a bare{' '}
          <Codes of={['{{variable_name}}']} /> does not resolve.
        </p>
      </Topic>
      <Topic title="Capture Expressions">
        <ul className="list-disc pl-5">
          <li>
            <Codes of={['{{$res.body.path}}']} />: a field of the response body by dot or bracket path, for
            example <Codes of={['$res.body.data.id']} />
          </li>
          <li>
            <Codes
              of={[
                '{{$res.headers.name}}',
                '{{$res.status}}',
                '{{$res.statusText}}',
                '{{$res.time}}',
                '{{$res.size}}',
              ]}
            />
          </li>
          <li>
            <Codes of={['{{$res.headers.set-cookie.sid.value}}']} />: the value of the cookie "sid"
          </li>
          <li>
            <Codes of={['{{$req.url}}', '{{$req.method}}', '{{$req.headers.name}}', '{{$req.body.path}}']} />:
            from the request just sent
          </li>
        </ul>
      </Topic>
      <Topic title="How to Use">
        <ol className="list-decimal pl-5">
          <li>Add the block after the request.</li>
          <li>Enter the variable's name in Key.</li>
          <li>Enter a capture expression in Value.</li>
          <li>Run the request.</li>
          <li>
            Use <Codes of={['{{process.variable_name}}']} /> in later requests.
          </li>
        </ol>
      </Topic>
      <Topic title="Common Use Cases">
        <ul className="list-disc pl-5">
          <li>Authentication tokens from login responses</li>
          <li>Ids from create operations, for later updates and deletes</li>
          <li>Chains of requests</li>
          <li>Test workflows with dynamic data</li>
        </ul>
      </Topic>
      <Topic title="Example">
        <pre className="overflow-x-auto rounded bg-code-bg p-2 font-mono text-sm">{EXAMPLE}</pre>
      </Topic>
    </div>
  );
}
