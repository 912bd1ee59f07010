/*
 * Hands out raw memory and reuses it by size. A pool takes a new block from NativeHelper only when
 * none of its own is free, and NativeFactory keeps one pool per size. NativeHelper records each
 * block's size, so it can reject unknown addresses and add up the bytes.
 */
#include "core/lockstep/memory.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

#include "platform/failure.h"

static std::map<void*, int> blockSizes;  // of all allocated blocks, by their addresses

void* NativeHelper::Alloc(int size) {
  void* const block = std::malloc(std::size_t(size));
  if (!block) throw std::bad_alloc();
  blockSizes[block] = size;
  return block;
}

void* NativeHelper::AllocAndZero(int size) { return std::memset(Alloc(size), 0, std::size_t(size)); }

void NativeHelper::Free(void* block) {
  // The erased count tells whether the block is known. Null never is, so it throws too.
  if (blockSizes.erase(block) == 0) throw Failure("Try to free a block which did not allocated!");
  std::free(block);
}

void* NativeHelper::Resize(void* block, int size, int newSize) {
  if (newSize < size) BufferSizeMissMatch("a block cannot shrink");
  void* const larger = AllocAndZero(newSize);
  // `size` must be the block's old size; blockSizes isn't asked. The old block is freed last, so
  // it survives a failed allocation.
  std::memcpy(larger, block, std::size_t(size));
  Free(block);
  return larger;
}

int64_t NativeHelper::MemSize() {
  int64_t sum = 0;
  for (const auto& [block, size] : blockSizes) sum += size;
  return sum;
}

void NativeHelper::NullPointer() { throw Failure("Method invoked on null pointer."); }
void NativeHelper::ArrayOutOfRange() { throw Failure("Array index out of range"); }
void NativeHelper::BufferSizeMissMatch(const std::string& text) { throw Failure("Buffer Size miss match!! " + text); }

void* NativePool::Get() {
  if (_allPtrs.empty()) return nullptr;
  void* const block = _allPtrs.back();
  _allPtrs.pop_back();
  return std::memset(block, 0, std::size_t(_typeSize));
}

void* NativePool::ForceGet() {
  if (void* const block = Get()) return block;
  void* const block = NativeHelper::AllocAndZero(_typeSize);
  if (_isAutoPtr) _autoRefPtrs.push_back(block);
  return block;
}

void NativePool::Return(void* block) {
  if (!block) NativeHelper::NullPointer();
  // A block listed twice would later go to two callers.
  const bool isFreeAlready = std::ranges::find(_allPtrs, block) != _allPtrs.end();
  if (!isFreeAlready) _allPtrs.push_back(block);
}

// With _isAutoPtr, frees all blocks, even those that are in use. Otherwise only frees those that were returned.
void NativePool::Clear() {
  // With _isAutoPtr, a free block is in both lists, so only one list is freed: a second Free()
  // would throw.
  const std::vector<void*>& freeOrAllBlocks = _isAutoPtr ? _autoRefPtrs : _allPtrs;
  for (void* const block : freeOrAllBlocks) NativeHelper::Free(block);
  _allPtrs.clear();
  _autoRefPtrs.clear();
}

NativePool& NativeFactory::GetPool(int size, bool isAutoPtr) {
  // A map never moves its elements, so the reference stays valid when other sizes are added.
  return pools.try_emplace(size, size, isAutoPtr).first->second;
}

void NativeFactory::Clear() {
  for (auto& [size, pool] : pools) pool.Clear();
}

int64_t NativeFactory::MemSize() {
  int64_t sum = 0;
  for (const auto& [size, pool] : pools) sum += pool.MemSize();
  return sum;
}
