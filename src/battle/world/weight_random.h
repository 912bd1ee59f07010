// Draw by weight, from the battle's random source. Without anything to draw they fail.
#pragma once

#include <string>
#include <typeinfo>
#include <vector>

#include "platform/object.h"

struct WeightRandomDataBase : Object {
  explicit WeightRandomDataBase(int id) : id(id) {}
  int id, weight = 0;
};

// The place of what is drawn. A sum of 1 draws no number.
int DrawByWeight(const std::vector<int>& weights, int allweight,
                 const std::type_info& entry = typeid(WeightRandomDataBase));

// Entries of one's own, or plain ids.
template <class T = WeightRandomDataBase>
class WeightRandom {
 public:
  void Add(Ref<T> entry, int weight) {
    entry->weight = weight;
    allweight += weight;
    weights.push_back(weight);
    list.push_back(std::move(entry));
  }
  void Add(int id, int weight) { Add(Make<T>(id), weight); }
  Ref<T> GetRandom() { return list[std::size_t(DrawByWeight(weights, allweight, typeid(T)))]; }
  std::string ToString() const {
    std::string text;
    for (const auto& entry : list) text += std::to_string(entry->id) + ":" + std::to_string(entry->weight) + " ";
    return text;
  }

  // --- nothing here calls these
  int GetAllWeight() const { return allweight; }

 private:
  std::vector<Ref<T>> list;
  std::vector<int> weights;
  int allweight = 0;
};

class WeightRandomCount {
 public:
  explicit WeightRandomCount(int maxContinue) : maxcontinuecount(maxContinue < 2 ? 1 : maxContinue) {}
  WeightRandomCount(int maxContinue, int count);  // ids from 0, alike
  void Add(int id, int weight);
  int GetRandom();  // no id more often in a row than the limit allows, while there is another

 private:
  std::vector<int> ids, weights;
  int allweight = 0;
  const int maxcontinuecount;
  int last = -1, inARow = 0;  // place of the last draw
};
