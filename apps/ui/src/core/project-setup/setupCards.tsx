/*
 * Draws the candidates of project setup as cards with a checkbox each. `SpecCard` and
 * `TemplateCard` word the heading and text for a shared `Card` and hand name, choice and toggle
 * through to it. The caller owns the choice; only whether an endpoint list is unfolded is kept
 * here.
 */
import { type ReactNode, useState } from 'react';
import { classes } from '../elements/classes';
import { HttpMethod } from '../elements/HttpMethod';
import { counted } from '../helpers/counted';
import type { EnvTemplate } from './parseDotEnvFile';
import type { SpecSummary } from './summarizeOpenApiSpec';

const FIRST_OPERATIONS = 4;

interface CardProps {
  /** The path below the project. */
  name: string;
  /**
   * A card that isn't chosen is muted but keeps its content, and can be ticked again.
   */
  isChosen: boolean;
  toggle(): void;
}

function Card({
  name,
  isChosen,
  toggle,
  summary,
  text,
  children,
}: CardProps & { summary: string; text: string; children?: ReactNode }): ReactNode {
  // The label wraps only the checkbox and the texts. The children come after it, so a click on the
  // endpoint list or its button doesn't toggle the choice.
  return (
    <section
      aria-label={name}
      className={classes('rounded-md border border-border', !isChosen && 'text-text-muted')}
    >
      <label className="flex items-start gap-2.5 p-3">
        <input type="checkbox" className="mt-0.5 accent-accent" checked={isChosen} onChange={toggle} />
        <span className="min-w-0 wrap-anywhere">
          <span className="block font-medium">
            {name}
            {summary}
          </span>
          <span className="block text-sm text-text-muted">{text}</span>
        </span>
      </label>
      {children}
    </section>
  );
}

/**
 * A spec that couldn't be summed up has no `ops`. Its card then leaves out the counts and the
 * list, but can still be chosen.
 */
export function SpecCard({
  spec: { title, ops, groups },
  ...card
}: CardProps & { spec: SpecSummary }): ReactNode {
  const [isExpanded, setIsExpanded] = useState(false);
  // Zero or less when everything fits, and then there is no button: 6 endpoints give `+ 2 more
  // endpoints`, 4 give none. It doesn't depend on `isExpanded`, so the button remains to fold the
  // list again.
  const more = ops.length - FIRST_OPERATIONS;
  return (
    <Card
      {...card}
      summary={ops.length > 0 ? `: ${counted(ops.length, 'endpoint')} in ${counted(groups, 'group')}` : ''}
      text={`${title ? `${title}. ` : ''}Opens the spec as-is; its Import button turns endpoints into runnable requests.`}
    >
      {ops.length > 0 && (
        <ul className="border-t border-border-subtle py-1.5 pr-3 pl-9 text-sm leading-6">
          {(isExpanded ? ops : ops.slice(0, FIRST_OPERATIONS)).map(({ method, path }) => (
            <li key={method + path} className="truncate font-mono">
              <HttpMethod method={method} className="inline-block w-16" />
              {path}
            </li>
          ))}
          {more > 0 && (
            <li>
              <button
                type="button"
                className="text-accent hover:underline"
                onClick={() => setIsExpanded(!isExpanded)}
              >
                {isExpanded ? 'Show less' : `+ ${more} more endpoints`}
              </button>
            </li>
          )}
        </ul>
      )}
    </Card>
  );
}

export function TemplateCard({
  template: { vars },
  ...card
}: CardProps & { template: EnvTemplate }): ReactNode {
  // Names the first two keys and counts the rest: public keys `A` to `E` give `A, B and 3 more go
  // to env-public.yaml. `. Without a key of that kind the result is empty, and each sentence ends
  // in a space, so the two can simply be joined.
  const sentence = (areSecret: boolean, place: string) => {
    const keys = vars.filter(({ secret }) => secret === areSecret).map(({ key }) => key);
    const more = keys.length > 2 ? ` and ${keys.length - 2} more` : '';
    return keys.length > 0 ? `${keys.slice(0, 2).join(', ')}${more} go to ${place}. ` : '';
  };
  return (
    <Card
      {...card}
      summary={`: ${counted(vars.length, 'variable')}`}
      text={
        sentence(false, 'env-public.yaml') +
        sentence(true, 'git-ignored env-private.yaml, empty for you to fill in')
      }
    />
  );
}
