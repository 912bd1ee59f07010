// Calls the handlers of received messages. There is a table of handlers for the lobby server (ProtoController) and one
// for the battle server (RUdpTarsHandler). Main thread.
//   ProtoController::addRecvCallback(E_MSG_ID_ZERO_TIME_NOTIFY, this, &Rangeland_Module::OnZeroTime);
#pragma once

#include <algorithm>
#include <map>
#include <vector>

#include "platform/handler.h"
#include "proto/messages.h"

template <class Connection>
class MessageRouter {
 public:
  // Gets messages with any type of record. Derive from it only if a member function with a certain type won't do.
  struct Handler : Object {
    virtual void handle(const Ref<TarsStruct>& record) = 0;
    virtual bool HasEnded() const { return false; }  // true: can be removed
  };
  static void addRecvHandler(E_MSG_ID id, Ref<Handler> handler) {
    auto& handlers = recvSwitch[id];
    std::erase_if(handlers, [](const Ref<Handler>& other) { return other->HasEnded(); });
    handlers.push_back(std::move(handler));
  }

  // Throws if T isn't the type of this message's record. Handlers are called in the order in which they were added, and
  // no longer than their owners live.
  template <class T, class Owner, class Base>
  static void addRecvCallback(E_MSG_ID id, Owner* owner, void (Base::*callback)(const Ref<T>&)) {
    CheckRecord(id, typeid(T));
    addRecvHandler(id, Make<CallbackHandler<T>>(::Handler<const Ref<T>&>(owner, callback)));
  }
  template <class T, class Owner, class Base>
  static void removeRecvHandler(E_MSG_ID id, Owner* owner, void (Base::*callback)(const Ref<T>&)) {
    const ::Handler<const Ref<T>&> removed(owner, callback);
    std::erase_if(recvSwitch[id], [&](const Ref<Handler>& handler) {
      const auto* const typed = dynamic_cast<CallbackHandler<T>*>(handler.Get());
      return typed && typed->callback == removed;
    });
  }
  static void removeRecvHandler(E_MSG_ID id) { recvSwitch.erase(id); }  // all of this id

  static void recvMsg(E_MSG_ID id, const Ref<TarsStruct>& record) {
    const auto found = recvSwitch.find(id);
    if (found == recvSwitch.end()) return;
    for (const auto& handler : std::vector(found->second)) {  // a copy: a handler may add or remove some
      try {
        handler->handle(record);
      } catch (...) { ReportFailure(NameOf(id)); }  // the other handlers are still called
    }
  }
  static void simuRecvMsg(E_MSG_ID id, const Ref<TarsStruct>& record) { recvMsg(id, record); }  // the same

 protected:
  static void CheckRecord(E_MSG_ID id, const std::type_info& type) {  // throws if the server sends another type
    const std::type_info* const record = ProtobufMsgID::ServerRecordType(id);
    if (!record || *record != type) throw Failure(std::string(NameOf(id)) + " does not bring " + ClassName(type));
  }

 private:
  template <class T>
  struct CallbackHandler : Handler {
    explicit CallbackHandler(::Handler<const Ref<T>&> callback) : callback(callback) {}
    void handle(const Ref<TarsStruct>& record) override {
      T* const typed = dynamic_cast<T*>(record.Get());
      if (record && !typed) throw Failure(ClassName(typeid(*record)) + " is no " + ClassName(typeid(T)));
      callback(Ref<T>(typed));
    }
    bool HasEnded() const override { return !callback; }
    const ::Handler<const Ref<T>&> callback;
  };

  static inline std::map<E_MSG_ID, std::vector<Ref<Handler>>> recvSwitch;
};
