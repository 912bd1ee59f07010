// Memory blocks and objects that are used again. One thread each. Nothing here calls it: it is for codecs and other
// libraries of a device that work on raw memory.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

// Blocks whose sizes are kept, so that none is freed twice.
struct NativeHelper {
  static void* Alloc(int size);
  static void* AllocAndZero(int size);
  static void Free(void* block);                            // a Failure for what is no block
  static void* Resize(void* block, int size, int newSize);  // not smaller; what is new is zero
  static int64_t MemSize();                                 // of all blocks

  // For who works with them: what is wrong, as a Failure.
  [[noreturn]] static void NullPointer();
  [[noreturn]] static void ArrayOutOfRange();
  [[noreturn]] static void BufferSizeMissMatch(const std::string& text);
};

// Blocks of one size.
class NativePool {
 public:
  NativePool(int typeSize, bool isAutoPtr) : _typeSize(typeSize), _isAutoPtr(isAutoPtr) {}
  void* Get();       // zeroed; null when none is free
  void* ForceGet();  // or a new one
  void Return(void* block);
  void Clear();  // frees what is free, and an automatic pool also what it has handed out
  int MemSize() const { return _typeSize * int(_allPtrs.size()); }  // of the free ones

 private:
  const int _typeSize;
  const bool _isAutoPtr;
  std::vector<void*> _allPtrs, _autoRefPtrs;
};

class NativeFactory {
 public:
  static NativePool& GetPool(int size, bool isAutoPtr);  // the first one to ask decides which kind it is
  static void Clear();
  static int64_t MemSize();

 private:
  static inline std::map<int, NativePool> pools;
};

// What goes back to a pool hears of it.
class IRecyclable {
 public:
  virtual ~IRecyclable() = default;
  virtual void OnReuse() {}
  virtual void OnRecycle() {}
};

template <class T>
class Pool {
 public:
  static std::unique_ptr<T> Get() {
    if (pool.empty()) return std::make_unique<T>();
    auto object = std::move(pool.back());
    pool.pop_back();
    return object;
  }
  static void Return(std::unique_ptr<T> object) {
    if (!object) return;
    object->OnRecycle();
    pool.push_back(std::move(object));
  }

 private:
  static inline std::vector<std::unique_ptr<T>> pool;
};
