/*
 * Turns the capabilities that a plugin declares into titled sections. Each kind is first made into
 * a body or a falsy value, and only the bodies are wrapped with a heading. An undefined argument
 * gives an empty array, which the details page takes as the sign to leave out the whole tab.
 */
import type { ExtensionCapabilities } from '@pelmor/contract';
import { Fragment, type ReactNode } from 'react';
import { Bullets, headingClasses, listOf } from './Bullets';

/**
 * The name is the React key, so the items of one call need names that differ.
 */
function Boxes({
  heading,
  items,
}: {
  heading?: string;
  items: { name: string; description?: string; location?: string }[];
}): ReactNode {
  // Leaves out the heading along with the items, so a plugin with panels alone shows no empty
  // "Buttons" heading.
  if (items.length === 0) return null;
  return (
    <>
      {heading && <h3 className="font-medium">{heading}</h3>}
      {items.map(({ name, description, location }) => (
        <div key={name} className="rounded-md border border-border-subtle px-3 py-2">
          <p className="font-medium">{name}</p>
          {description && <p className="text-text-muted">{description}</p>}
          {location && <p className="font-mono text-sm text-text-muted">{location}</p>}
        </div>
      ))}
    </>
  );
}

/** A section for each kind of thing that the plugin says it adds. */
export function capabilitySections(capabilities?: ExtensionCapabilities): ReactNode[] {
  const { ui, blocks, slashCommands, paste, requestPipeline } = capabilities ?? {};
  // A button has no name of its own, so its tooltip serves, or its id if the tooltip is missing or
  // empty. The spread keeps the other fields, so a description or location still reaches the box.
  const buttons = listOf(ui?.buttons).map((button) => ({ ...button, name: button.tooltip || button.id }));
  // Only the name and description are passed on for a panel; the id stands in for a missing title.
  const panels = listOf(ui?.panels).map(({ id, title, description }) => ({ name: title || id, description }));
  const patterns = listOf(paste?.patterns);
  // The keys are the headings, in the order shown. A kind that isn't declared comes out as false
  // or undefined here and is filtered out below.
  const sections = {
    UI: buttons.length + panels.length > 0 && (
      <>
        <Boxes heading="Buttons" items={buttons} />
        <Boxes heading="Panels" items={panels} />
      </>
    ),
    Blocks: blocks && (
      <>
        {blocks.description && <p>{blocks.description}</p>}
        <div className="flex flex-wrap gap-1.5">
          {listOf(blocks.owns).map((type) => (
            <code key={type} className="rounded-[3px] bg-active px-1.5 py-0.5 font-mono text-sm">
              {type}
            </code>
          ))}
        </div>
      </>
    ),
    'Slash Commands':
      slashCommands &&
      listOf(slashCommands.groups).map(({ name, commands }) => (
        <Fragment key={name}>
          <h3 className="font-medium">{name}</h3>
          <Bullets texts={commands} />
        </Fragment>
      )),
    'Paste Handlers': patterns.length > 0 && <Boxes items={patterns} />,
    'Request Pipeline': requestPipeline && <p>{requestPipeline.description}</p>,
  };
  return Object.entries(sections)
    .filter(([, body]) => body)
    .map(([title, body]) => (
      <section key={title} className="mb-6 flex flex-col gap-2">
        <h2 className={headingClasses}>{title}</h2>
        {body}
      </section>
    ));
}
