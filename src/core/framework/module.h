// What a feature of the town knows, and what it asks of the servers. There is one of each, from its first use on:
//   class Mail_Module : public Module<Mail_Module> {
//    public:
//     struct ModuleData { Records<TMail> mails; };
//     void Refresh();  // for all that it shows: after each login, and when an answer stays away
//     void SendReadMailReq(int mailID) {
//       const auto request = Make<TMsgReqReadMail>();
//       request->iMailId = mailID;
//       ProtoController::AskOnce(E_MSG_ID_READ_MAIL, request, this, &Mail_Module::OnRead);
//     }
//
//    private:
//     void OnRead(const TMsgReqReadMail& request, const Ref<TMsgResReadMail>& answer);
//     void OnCreate() override;  // where it joins those who hear what a server tells unasked
//   };
// Its data are made anew, in their place, when the player logs out and when another client starts. What belongs to the
// client and not to the player outlives the log-out, if the module says so:
//    bool StaysAtLogOut() const override { return true; }
// Main thread.
#pragma once

#include <memory>
#include <vector>

#include "platform/object.h"

class ModuleBase : public Object {
 public:
  static void ForgetAll(bool logsOut = false) {
    for (std::size_t i = 0; i < all.size(); ++i) {
      if (!logsOut || !all[i]->StaysAtLogOut()) all[i]->Forget();
    }
  }

 protected:
  virtual void OnCreate() {}  // once: what it wants to hear from the servers
  virtual void Forget() {}    // also what it keeps beside its data
  virtual bool StaysAtLogOut() const { return false; }
  static inline std::vector<Ref<ModuleBase>> all;
};

template <class T>
class Module : public ModuleBase {
 public:
  static T& GetModule() {
    if (!_instane) {
      const Ref<T> made = Make<T>();
      _instane = made.Get();  // first: what it calls may ask for it
      all.push_back(made);
      static_cast<Module&>(*made).OnCreate();
    }
    return *_instane;
  }
  auto& GetModuleData() {
    using Data = typename T::ModuleData;
    if (!_moduleData) _moduleData = std::make_shared<Data>();
    return *static_cast<Data*>(_moduleData.get());
  }

 protected:
  void Forget() override {
    if constexpr (requires { typename T::ModuleData; }) GetModuleData() = typename T::ModuleData();
  }

 private:
  static inline T* _instane = nullptr;
  std::shared_ptr<void> _moduleData;
};
