// Records what the client does, in its order, as lines that tests compare:
//   sends TMsgReqReadMail      a request to the lobby server
//   opens Mail, closes Mail    a window
//   tip ...                    a floating tip that the player reads
//   news ...                   a notification within the client, with its value if that is an int, an FP or a text
//   posts MLEvent_PropPick     an event to another core, after a call of RecordPosts()
// The lines are in the log of the device's services (lobby/services/service_log.h), so that their calls are there, too,
// in the right order. Create the Recorder when the client has started, or it misses the tips.
#pragma once

#include "lobby/services/service_log.h"
#include "net/proto_controller.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"

class Recorder : public Object {
 public:
  Recorder() {
    CUIFrame::Instance().onNotification.Add({this, &Recorder::OnNotification});
    App_Panel::Instance().OnInGameWindowOpen.Add({this, &Recorder::OnOpen});
    App_Panel::Instance().OnInGameWindowClose.Add({this, &Recorder::OnClose});
    if (auto* const tips = FloatTipsManager::Instance()) tips->onShow.Add({this, &Recorder::OnTip});
    ProtoController::onSend = [](const TarsStruct& record) { ServiceLog::Add("sends " + ClassName(typeid(record))); };
  }
  ~Recorder() override {
    ProtoController::onSend = nullptr;
    onPosted = nullptr;
  }
  static void RecordPosts() {
    onPosted = [](const BaseEvent& event) {
      const std::string name = ClassName(typeid(event));  // such as EventOf<MLEvent_PropPick>
      ServiceLog::Add("posts " + name.substr(name.find('<') + 1, name.rfind('>') - name.find('<') - 1));
    };
  }
  static std::vector<std::string> Take() { return ServiceLog::Take(); }  // the lines since the last call

 private:
  void OnNotification(const Notification& notification) {
    const auto& body = notification.Body;
    std::string value;
    if (body.Is<int>()) value = Format(" {0}", body.As<int>());
    if (body.Is<FP>()) value = Format(" {0}", body.As<FP>());
    if (body.Is<std::string>()) value = " " + body.As<std::string>();
    ServiceLog::Add("news " + notification.Name + value);
  }
  void OnOpen(PanelType id, const App_Panel::WindowIds&) { ServiceLog::Add("opens " + Name(id)); }
  void OnClose(PanelType id, const App_Panel::WindowIds&) { ServiceLog::Add("closes " + Name(id)); }
  void OnTip(const std::string& text) { ServiceLog::Add("tip " + text); }
  static std::string Name(PanelType id) {  // such as "Mail" for WindowID_Mail
    static const std::map<PanelType, std::string> names = {
#define WINDOW(id, name, ...) {PanelType::WindowID_##name, #name},
#define POPUP WINDOW
#include "shell/events/window_table.inc"
#undef POPUP
#undef WINDOW
    };
    return names.at(id);
  }
};
