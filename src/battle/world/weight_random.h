// Random draws by weight: an entry of weight 3 comes three times as often as an entry of weight 1. They use the
// battle's random numbers, and throw a Failure if there is nothing to draw.
#pragma once

#include <algorithm>
#include <string>
#include <typeinfo>
#include <vector>

#include "platform/object.h"

// Draws ids, and never the same id too often in a row.
class WeightRandomCount {
 public:
  // maxContinue: how often an id may come in a row, at least 1. It has no effect if only one id has a weight above 0.
  explicit WeightRandomCount(int maxContinue) : maxInARow(std::max(maxContinue, 1)) {}
  WeightRandomCount(int maxContinue, int count);  // with the ids from 0 to count - 1, all of weight 1
  void Add(int id, int weight);
  int GetRandom();

 private:
  std::vector<int> ids, weights;
  int totalWeight = 0;
  const int maxInARow;
  int last = -1;        // index of the id that came last. -1: none yet
  int repeatCount = 0;  // how often it has come in a row
};

struct WeightRandomDataBase : Object {
  explicit WeightRandomDataBase(int id) : id(id) {}
  int id, weight = 0;
};

// Draws an index into the weights, whose sum is totalWeight. `entry` is only named in the text of the Failure.
int DrawByWeight(const std::vector<int>& weights, int totalWeight,
                 const std::type_info& entry = typeid(WeightRandomDataBase));

// --- nothing here calls these

// Draws entries of a class of its own, or plain ids.
template <class T = WeightRandomDataBase>
class WeightRandom {
 public:
  void Add(Ref<T> entry, int weight) {
    entry->weight = weight;
    totalWeight += weight;
    weights.push_back(weight);
    list.push_back(std::move(entry));
  }
  void Add(int id, int weight) { Add(Make<T>(id), weight); }
  Ref<T> GetRandom() { return list[std::size_t(DrawByWeight(weights, totalWeight, typeid(T)))]; }
  std::string ToString() const {  // ids and weights: "7:10 9:20 "
    std::string text;
    for (const auto& entry : list) text += std::to_string(entry->id) + ":" + std::to_string(entry->weight) + " ";
    return text;
  }
  int GetAllWeight() const { return totalWeight; }

 private:
  std::vector<Ref<T>> list;
  std::vector<int> weights;
  int totalWeight = 0;
};
