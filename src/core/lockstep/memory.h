// Pools of raw memory and of objects. Use each from one thread. Nothing here calls them: they are for codecs and other
// libraries of a device that work on raw memory.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

// malloc and free that know all blocks. So they notice a block that is freed twice.
struct NativeHelper {
  static void* Alloc(int size);
  static void* AllocAndZero(int size);
  static void Free(void* block);                            // throws a Failure if it isn't an allocated block
  static void* Resize(void* block, int size, int newSize);  // only larger; fills the new part with 0
  static int64_t MemSize();                                 // bytes in all blocks

  // Throw a Failure with a fixed text, for the code that works with the blocks.
  [[noreturn]] static void NullPointer();
  [[noreturn]] static void ArrayOutOfRange();
  [[noreturn]] static void BufferSizeMissMatch(const std::string& text);
};

// A pool of blocks of one size. With isAutoPtr, Clear() frees all of its blocks, even those that are in use. Without,
// it only frees those that were returned.
class NativePool {
 public:
  NativePool(int typeSize, bool isAutoPtr) : _typeSize(typeSize), _isAutoPtr(isAutoPtr) {}
  void* Get();               // filled with 0; null: none is free
  void* ForceGet();          // allocates a new block if none is free
  void Return(void* block);  // the caller no longer needs it. Ignores a block that is free already
  void Clear();
  int MemSize() const { return _typeSize * int(_allPtrs.size()); }  // bytes in the free blocks

 private:
  const int _typeSize;
  const bool _isAutoPtr;
  std::vector<void*> _allPtrs;      // not all, but only the free blocks
  std::vector<void*> _autoRefPtrs;  // with _isAutoPtr: all blocks, free or in use. Otherwise empty
};

class NativeFactory {  // a NativePool for each size
 public:
  static NativePool& GetPool(int size, bool isAutoPtr);  // isAutoPtr only counts in the first call for this size
  static void Clear();
  static int64_t MemSize();

 private:
  static inline std::map<int, NativePool> pools;
};

// Base of the objects of a Pool. The pool calls OnRecycle() when it gets the object back; nothing calls OnReuse().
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
