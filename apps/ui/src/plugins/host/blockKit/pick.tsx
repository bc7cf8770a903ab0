/*
 * Shows a searchable list in an overlay and passes the chosen row to the caller. The rows are
 * loaded when the list mounts; until then it says so, and a failed load shows its message where
 * the rows would be. The overlay is asked to close before the choice is handed on.
 */
import { messageOf } from '@pelmor/contract';
import type { PickOptions, PickRow } from '@pelmor/sdk/ui';
import { type ReactNode, useEffect, useState } from 'react';
import { closeOverlay, lateOverlay } from '../../../core/elements/lateOverlay';
import { Picker, PickerRow } from '../../../core/elements/Picker';

/**
 * Limits only what is drawn. The search covers all rows, so typing more brings up one that lies
 * further down.
 */
const MOST_ROWS = 200;

function Choice<Row extends PickRow>({ title, placeholder, load, onPick }: PickOptions<Row>): ReactNode {
  const [text, setText] = useState('');
  // With neither field set the list is still loading; an empty rows array is a finished load.
  const [{ rows, problem }, setLoaded] = useState<{ rows?: Row[]; problem?: string }>({});
  useEffect(() => {
    load().then(
      (rows) => setLoaded({ rows }),
      (failure) => setLoaded({ problem: messageOf(failure) }),
    );
  }, [load]);

  // Each word must occur in the label or hint, in any order: "get user" finds "User list" with the
  // hint "GET". Empty text gives one empty word, which matches every row.
  const words = text.toLowerCase().split(' ');
  const found = rows?.filter(({ label, hint = '' }) =>
    words.every((word) => `${label} ${hint}`.toLowerCase().includes(word)),
  );
  const nothing = rows?.length ? 'Nothing matches.' : 'The list is empty.';
  return (
    <Picker
      title={title}
      placeholder={placeholder}
      text={text}
      onText={setText}
      onClose={closeOverlay}
      empty={
        problem ? (
          // biome-ignore lint/a11y/noNoninteractiveTabindex: PageDown scrolls it
          <span tabIndex={0} className="whitespace-pre-wrap text-error">
            {problem}
          </span>
        ) : rows ? (
          nothing
        ) : (
          'Loading…'
        )
      }
    >
      {found?.slice(0, MOST_ROWS).map((row) => (
        <PickerRow
          key={rows?.indexOf(row)}
          value={String(rows?.indexOf(row))}
          icon={null}
          label={row.label}
          hint={row.hint}
          onSelect={() => {
            closeOverlay();
            onPick(row);
          }}
        >
          {row.badge && <span className="shrink-0 text-xs">{row.badge}</span>}
        </PickerRow>
      ))}
    </Picker>
  );
}

/**
 * The component is already here; the async function only gives it the module shape that a late
 * overlay loads.
 */
export const pick = <Row extends PickRow>(options: PickOptions<Row>): Promise<void> =>
  lateOverlay(async () => ({ default: () => <Choice {...options} /> })).open();
