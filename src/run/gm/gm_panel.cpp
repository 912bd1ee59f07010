// The window of the debug tool. A tester searches for a command by its name, types the arguments, and sends it. The
// button that opens the window is visible in each scene, but never in a released game.
#include <algorithm>

#include "core/config/build.h"
#include "platform/text.h"
#include "run/gm/gm_commands.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"

namespace {

struct GmMsgItem : Component {
  Child<Button> btn_select{this};
  Child<Text> txt_name{this, "txt_name"};
};

class GMToolUICtrl : public CPanelBase {
  Child<Button> btn_open{this, "btn_open", "GM"};
  Child<Node> root_content{this, "root_content"};
  Child<InputField> input_SearchName{this, "root_content/input_SearchName", "搜索"};  // "search"
  Child<ScrollRect> list{this, "root_content/list"};
  ChildList<GmMsgItem> m_MsgItem{this, "root_content/list/content/m_MsgItem"};
  Child<Node> tras_sendContent{this, "root_content/tras_sendContent"};
  Child<Text> txt_msgName{this, "root_content/tras_sendContent/txt_msgName"};
  Child<InputField> input_Param{this, "root_content/tras_sendContent/input_Param"};
  Child<Button> btn_send{this, "root_content/tras_sendContent/btn_send", "发送"};  // "send"

  using Items = std::vector<GmMsgItem*>;
  std::vector<Items> _allSearchResult;  // the commands that were found, after each character of the search text
  std::u16string _searchName;
  const GmCommand* _curSendAction = nullptr;  // the selected command; null: none yet

  void OnInitBefore() override { letsPointerThrough = true; }
  void OnInitialize() override {
    btn_open->GetNode().SetActive(!Build::IsRelease());
    root_content->SetActive(false);
    tras_sendContent->SetActive(false);
    btn_open->onClick = [this] { root_content->SetActive(!root_content->IsActive()); };
    btn_send->onClick = [this] { OnClickSendMsg(); };
    input_SearchName->onValueChanged = [this](const std::string& text) { OnValueChanged_search(ToUtf16(text)); };
    for (const GmCommand& command : GmCommands()) {
      GmMsgItem& item = m_MsgItem.Add();
      item.GetNode().name = item.txt_name->text = command.text;
      item.btn_select->onClick = [this, &command] { SetMsgInfo(command); };
    }
  }

  void SetMsgInfo(const GmCommand& command) {
    _curSendAction = &command;
    txt_msgName->text = command.text;
    input_Param->Set("");
    std::string hints;
    for (const char* const hint : command.hints) hints += (hints.empty() ? "" : "|") + std::string(hint);
    input_Param->placeholder = hints;
    tras_sendContent->SetActive(true);
  }

  void OnClickSendMsg() {
    const auto arguments = Split(input_Param->text, '|');
    if (_curSendAction) _curSendAction->run({arguments.begin(), arguments.end()});
  }

  // If the text got longer, searches the last results for its last character. If it got shorter, drops the last
  // results.
  void OnValueChanged_search(const std::u16string& text) {
    const std::u16string before = std::exchange(_searchName, text);
    if (text.empty()) return _allSearchResult.clear();
    if (text.size() > before.size()) return SortGmMsgItem(text.back());
    if (text.size() < before.size() && !_allSearchResult.empty()) _allSearchResult.pop_back();
  }

  // Moves the commands with this character to the top of the list, in reverse order. The others stay below.
  void SortGmMsgItem(char16_t character) {
    Items searched, found;
    if (_allSearchResult.empty()) {  // the first character: searches all commands
      for (std::size_t i = 0; i < m_MsgItem.size(); ++i) searched.push_back(&m_MsgItem[i]);
    } else {
      searched = _allSearchResult.back();
    }
    for (GmMsgItem* const item : searched) {
      if (ToUtf16(item->txt_name->text).find(character) == std::u16string::npos) continue;
      item->GetNode().SetSiblingIndex(0);
      found.push_back(item);
    }
    _allSearchResult.push_back(std::move(found));
  }
};

}  // namespace

void RegisterDebugTool(Windows& windows) { windows.Add<GMToolUICtrl>("GMTool_Control", "gmui/Gm"); }
