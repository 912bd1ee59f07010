// Who hears which message. Each connection has a table of its own, for the main thread. Handlers are member functions,
// called in the order in which they were added:
//   ProtoController::addRecvCallback(E_MSG_ID::E_MSG_ID_HELLO, this, &HeartbeatMgr::recvPack);
#pragma once

#include <algorithm>
#include <map>
#include <vector>

#include "platform/handler.h"
#include "proto/messages.h"

template <class Connection>
class MessageRouter {
 public:
  // For who takes whatever record comes.
  struct Handler : Object {
    virtual void handle(const Ref<TarsStruct>& record) = 0;
    virtual bool HasEnded() const { return false; }  // and wants to hear no more
  };
  static void addRecvHandler(E_MSG_ID id, Ref<Handler> handler) {
    auto& handlers = recvSwitch[id];
    std::erase_if(handlers, [](const Ref<Handler>& other) { return other->HasEnded(); });
    handlers.push_back(std::move(handler));
  }

  // The record type is that of the message, or the first run of the client would tell.
  template <class T, class Owner, class Base>
  static void addRecvCallback(E_MSG_ID id, Owner* owner, void (Base::*callback)(const Ref<T>&)) {
    CheckRecord(id, typeid(T));
    addRecvHandler(id, Make<CallbackHandler<T>>(::Handler<const Ref<T>&>(owner, callback)));
  }
  template <class T, class Owner, class Base>
  static void removeRecvHandler(E_MSG_ID id, Owner* owner, void (Base::*callback)(const Ref<T>&)) {
    const ::Handler<const Ref<T>&> gone(owner, callback);
    std::erase_if(recvSwitch[id], [&](const Ref<Handler>& handler) {
      const auto* same = dynamic_cast<CallbackHandler<T>*>(handler.Get());
      return same && same->callbcak == gone;
    });
  }
  static void removeRecvHandler(E_MSG_ID id) { recvSwitch.erase(id); }

  static void recvMsg(E_MSG_ID id, const Ref<TarsStruct>& record) {
    const auto found = recvSwitch.find(id);
    if (found == recvSwitch.end()) return;
    for (const auto& handler : std::vector(found->second)) {
      try {
        handler->handle(record);
      } catch (...) { ReportFailure(NameOf(id)); }  // the others still hear of it
    }
  }
  static void simuRecvMsg(E_MSG_ID id, const Ref<TarsStruct>& record) { recvMsg(id, record); }

 protected:
  static void CheckRecord(E_MSG_ID id, const std::type_info& type) {
    const std::type_info* const record = ProtobufMsgID::RecordOf(id);
    if (!record || *record != type) throw Failure(std::string(NameOf(id)) + " does not bring " + ClassName(type));
  }

 private:
  template <class T>
  struct CallbackHandler : Handler {
    explicit CallbackHandler(::Handler<const Ref<T>&> callback) : callbcak(callback) {}
    void handle(const Ref<TarsStruct>& record) override {
      T* const typed = dynamic_cast<T*>(record.Get());
      if (record && !typed) throw Failure(ClassName(typeid(*record)) + " is no " + ClassName(typeid(T)));
      callbcak(Ref<T>(typed));
    }
    bool HasEnded() const override { return !callbcak; }
    const ::Handler<const Ref<T>&> callbcak;
  };

  static inline std::map<E_MSG_ID, std::vector<Ref<Handler>>> recvSwitch;
};
