/*
 * Each reported call stack goes to the end of a list in the module's data, and the window then
 * opens and reads the newest one. Its save button writes the whole list, oldest first, and leaves
 * it as it is, so a later save contains the earlier stacks again.
 */
#include "ui/windows/exceptions.h"

#include "core/config/frame_application.h"
#include "core/files/file_util.h"
#include "ui/framework/app_panel.h"

void Log_Module::ApplicationOnLogMessageReceived(std::string_view, std::string stack, LogType type) {
  if (type == LogType::Exception) ShowException(std::move(stack));
}

void Log_Module::ShowException(std::string stack) {
  // Comes before ShowWindow(), since the window reads the last stack when it opens.
  GetModuleData().ErrStacks.push_back(std::move(stack));
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Log_Panel);
}

std::string Log_Module::GetLastErr() {
  const auto& stacks = GetModuleData().ErrStacks;
  // back() needs at least one element, so an empty list gives an empty text.
  return stacks.empty() ? "" : stacks.back();
}

void Log_Module::SaveAllException2Local() {
  const std::string separator(57, '-');
  std::string text;
  for (const std::string& stack : GetModuleData().ErrStacks) text += stack + "\n" + separator + "\n";
  FileUtil::FsWriteAllText(FrameApplication::DataPath() + "/ExceptionLog.txt", text);
}

void Log_Panel::OnInitialize() {
  m_backBtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_Log_Panel); };
  m_saveLogFileBtn->onClick = [] { Log_Module::GetModule().SaveAllException2Local(); };
}
