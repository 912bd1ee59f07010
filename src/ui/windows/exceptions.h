// For testers: collects the call stacks of exceptions, shows the last one above all windows, and saves all of them in a
// file. Nothing here reports exceptions to it.
#pragma once

#include "core/framework/module.h"
#include "ui/framework/panel.h"
#include "ui/widgets/button_vok.h"

class Log_Module : public Module<Log_Module> {
 public:
  struct ModuleData {
    std::vector<std::string> ErrStacks;  // the oldest first
  };
  enum class LogType { Error, Assert, Warning, Log, Exception };
  void ShowException(std::string stack);
  std::string GetLastErr();
  void SaveAllException2Local();  // throws if the file can't be written

  // --- nothing here calls these
  void RegLogMessageReceived() {}
  void ApplicationOnLogMessageReceived(std::string_view condition, std::string stack, LogType type);
};

class Log_Panel : public CPanelBase {
  Child<Text> m_errStack{this, "m_errStack"};
  // "back", "save"
  Child<CButtonVok> m_backBtn{this, "m_backBtn", "返回"}, m_saveLogFileBtn{this, "m_saveLogFileBtn", "保存"};
  void OnInitialize() override;
  void OnOpen() override { m_errStack->text = Log_Module::GetModule().GetLastErr(); }
};
