/*
 * Edits the default folder for projects, by typing or through the system's folder dialog. Typed
 * text is a draft that is saved on Enter, on blur or when the field is left behind, and then gives
 * way to the stored value.
 */
import { type ReactNode, useState } from 'react';
import { bridge } from '../../bridge';
import { Button } from '../../elements/Button';
import { showFailure } from '../../elements/showFailure';
import { saveSettingsNow, showSaveFailure } from '../../settings/settingsStore';
import { SettingsTextInput } from '../atoms';
import { useSavedWhenLeft } from '../typedSettings';

export function DefaultDirectoryField({ stored }: { stored: string }): ReactNode {
  // Null means no draft, so `stored` shows; '' is a draft and keeps the field empty while typing.
  const [typed, setTyped] = useState<string | null>(null);
  const save = async (text: string) => {
    const folder = text.trim();
    // An empty or unchanged text isn't saved, and the field returns to the stored folder.
    if (folder && folder !== stored) {
      await saveSettingsNow({ projects: { default_directory: folder } }).catch(showSaveFailure);
    }
    // Drops the draft only if it is still the text that was saved; what was typed during the
    // saving stays.
    setTyped((now) => (now === text ? null : now));
  };
  const leave = () => typed !== null && save(typed);
  useSavedWhenLeft(leave);
  const browse = async () => {
    const [folder] = await bridge.dialog.openFile({
      properties: ['openDirectory', 'createDirectory'],
      defaultPath: typed || stored,
    });
    // A cancelled dialog yields no folder and changes nothing.
    if (folder) await save(folder);
  };
  return (
    <>
      <SettingsTextInput
        className="w-60"
        placeholder="Choose a folder"
        title={stored}
        value={typed ?? stored}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={leave}
        onKeyDown={({ key }) => key === 'Enter' && leave()}
      />
      <Button onClick={() => browse().catch(showFailure('No folder could be chosen'))}>Browse</Button>
    </>
  );
}
