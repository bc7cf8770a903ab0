/*
 * Gathers the features of the window into one list and has the compiler check that every kind of
 * panel tab is provided by one of them. The check lives in the types alone: at run time the
 * exported value is the same array. The order of the array matters, because features start in it,
 * so a new feature needs a fitting place and not just any.
 */
import type { PanelTabType } from '@pelmor/contract';
import { pluginHostFeature } from '../../plugins/host/feature';
import { agentsFeature } from '../agents/feature';
import { barItemsFeature } from '../bar-items/feature';
import { blobsFeature } from '../blobs/feature';
import { changelogFeature } from '../changelog/feature';
import { diffsFeature } from '../diffs/feature';
import { documentHeaderFeature } from '../document-header/feature';
import { codeEditorFeature } from '../editors/feature';
import { blockEditorFeature } from '../editors/pelmor/feature';
import { outlineFeature } from '../editors/pelmor/outline/feature';
import { environmentFeature } from '../environment/feature';
import { environmentEditorFeature } from '../environment-editor/feature';
import { explorerFeature } from '../explorer/feature';
import { extensionsFeature } from '../extensions/feature';
import type { Feature } from '../feature/Feature';
import { findInFilesFeature } from '../find-in-files/feature';
import { gitFeature } from '../git/feature';
import { guideFeature } from '../guide/feature';
import { historyFeature } from '../history/feature';
import { importFeature } from '../import/feature';
import { frameFeature } from '../layout/feature';
import { markdownFeature } from '../markdown/feature';
import { paletteFeature } from '../palette/feature';
import { projectPickerFeature } from '../project-picker/feature';
import { projectSetupFeature } from '../project-setup/feature';
import { requestEngineFeature } from '../request-engine/feature';
import { settingsTabFeature } from '../settings-tab/feature';
import { startFeature } from '../start/feature';
import { systemLogFeature } from '../system-log/feature';
import { terminalFeature } from '../terminal/feature';
import { tourFeature } from '../tour/feature';
import { whatsNewFeature } from '../whats-new/feature';

/**
 * With "as const" the array keeps the exact type of each feature. The types below need that to see
 * the tab types; a list typed as Feature[] would no longer tell which feature has which rows.
 */
const listed = [
  frameFeature,
  pluginHostFeature,
  extensionsFeature,
  explorerFeature,
  blobsFeature,
  codeEditorFeature,
  blockEditorFeature,
  documentHeaderFeature,
  outlineFeature,
  markdownFeature,
  projectPickerFeature,
  paletteFeature,
  agentsFeature,
  barItemsFeature,
  projectSetupFeature,
  importFeature,
  tourFeature,
  startFeature,
  settingsTabFeature,
  whatsNewFeature,
  changelogFeature,
  guideFeature,
  systemLogFeature,
  environmentFeature,
  environmentEditorFeature,
  findInFilesFeature,
  terminalFeature,
  requestEngineFeature,
  historyFeature,
  gitFeature,
  diffsFeature,
] as const;

/**
 * The condition is applied to each member of the union in turn, and a feature without tabTypes
 * gives never, which drops out. Features with the rows a and b, with c, and with none give a | b |
 * c.
 */
type TabTypesOf<Listed> = Listed extends { tabTypes: infer Rows } ? keyof Rows : never;
/**
 * What remains are the tab types that no feature provides. If one called x is left, the type of
 * the exported list turns into { withoutRow: 'x' }, which an array can't satisfy, so the compile
 * error names the missing tab type.
 */
type WithoutRow = Exclude<PanelTabType, TabTypesOf<(typeof listed)[number]>>;

/** Every feature of the window, in the order of their start. It doesn't compile while a tab type has no row. */
export const features: [WithoutRow] extends [never] ? readonly Feature[] : { withoutRow: WithoutRow } =
  listed;
