// Base of the modules. A module has the data of one feature of the town, such as the mails, and sends its requests to
// the server. There is one instance of each; the first call of GetModule() creates it:
//   class Mail_Module : public Module<Mail_Module> {
//    public:
//     struct ModuleData { Records<TMail> mails; };
//     void Refresh();  // requests all data: after each entry into the game, and if a reply doesn't come
//     void SendReadMailReq(int mailID) {
//       const auto request = Make<TMsgReqReadMail>();
//       request->iMailId = mailID;
//       ProtoController::SendUnlessPending(E_MSG_ID_READ_MAIL, request, this, &Mail_Module::OnRead);
//     }
//
//    private:
//     void OnRead(const TMsgReqReadMail& request, const Ref<TMsgResReadMail>& reply);
//     void OnCreate() override;  // subscribes to the server's notifications
//   };
// When the player logs out, and when the client ends, all fields of ModuleData get their first values again. References
// to it stay valid. A module whose data are still needed after a log-out has:
//    bool KeepsDataAtLogout() const override { return true; }
// Main thread.
#pragma once

#include <memory>
#include <vector>

#include "platform/object.h"

class ModuleBase : public Object {
 public:
  // Clears the data of all modules, when the client ends. This loops by index, because ClearData() may add modules.
  static void ClearAllData() {
    for (std::size_t i = 0; i < all.size(); ++i) all[i]->ClearData();
  }
  // Clears the data of a player who logs out. Modules with KeepsDataAtLogout() keep theirs.
  static void ClearPlayerData() {
    for (std::size_t i = 0; i < all.size(); ++i) {
      if (!all[i]->KeepsDataAtLogout()) all[i]->ClearData();
    }
  }

 protected:
  virtual void OnCreate() {}   // called once; subscribes to the server's notifications
  virtual void ClearData() {}  // modules with members beside their ModuleData override this, to clear them, too
  virtual bool KeepsDataAtLogout() const { return false; }
  static inline std::vector<Ref<ModuleBase>> all;  // in the order of their first use
};

template <class T>
class Module : public ModuleBase {
 public:
  static T& GetModule() {
    if (!_instane) {
      const Ref<T> made = Make<T>();
      _instane = made.Get();  // before OnCreate, which may call GetModule()
      all.push_back(made);
      static_cast<Module&>(*made).OnCreate();
    }
    return *_instane;
  }
  auto& GetModuleData() {  // T::ModuleData
    using Data = typename T::ModuleData;
    if (!_moduleData) _moduleData = std::make_shared<Data>();
    return *static_cast<Data*>(_moduleData.get());
  }

 protected:
  void ClearData() override {
    if constexpr (requires { typename T::ModuleData; }) GetModuleData() = typename T::ModuleData();
  }

 private:
  static inline T* _instane = nullptr;
  std::shared_ptr<void> _moduleData;  // void, since T isn't complete here
};
