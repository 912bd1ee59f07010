// A reference that several threads read and replace. Who has read it keeps the object alive until he is done.
#pragma once

#include <mutex>

#include "platform/object.h"

template <class T>
class SharedRef {
 public:
  Ref<T> Get() const {
    std::lock_guard hold(lock);
    return ref;
  }
  void Set(Ref<T> value) { Exchange(std::move(value)); }
  Ref<T> Exchange(Ref<T> value) {  // answers the former one, which then ends outside the lock
    std::lock_guard hold(lock);
    std::swap(ref, value);
    return value;
  }

 private:
  mutable std::mutex lock;
  Ref<T> ref;
};
