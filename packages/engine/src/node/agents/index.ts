export { findCodexLeftovers, registerCodexMcpServer, removeCodexMcpServer } from './codexConfig';
export { isMcpJsonRegistered, registerMcpJson, unregisterMcpJson } from './mcpJson';
export {
  launcherName,
  type McpServerConfig,
  mcpStdioServerConfig,
  pelmorMcpServerName,
} from './mcpServerConfig';
export { type AgentHost, agentHosts, installMcpSkill, removeMcpSkill, skillsFolder } from './mcpSkill';
export { pelmorMcpSkillText } from './pelmorMcpSkillText';
