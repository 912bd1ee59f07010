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
  // Returns the old reference. So it is dropped after the lock, and the object's destructor may call Get().
  Ref<T> Exchange(Ref<T> value) {
    std::lock_guard hold(lock);
    std::swap(ref, value);
    return value;
  }

 private:
  mutable std::mutex lock;
  Ref<T> ref;
};
