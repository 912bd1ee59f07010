// A reference that several threads read and replace. Get() returns a Ref, so the object stays alive while a thread uses
// it, even if another thread replaces it meanwhile.
#pragma once

#include <mutex>

#include "platform/object.h"

template <class T>
class AtomicRef {
 public:
  Ref<T> Get() const {
    std::lock_guard hold(lock);
    return ref;
  }
  void Set(Ref<T> value) { Exchange(std::move(value)); }
  Ref<T> Exchange(Ref<T> value) {  // returns the old one, so it is released without the lock
    std::lock_guard hold(lock);
    std::swap(ref, value);
    return value;
  }

 private:
  mutable std::mutex lock;
  Ref<T> ref;
};
