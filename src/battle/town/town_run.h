// What the town's world is told by the features around it, beside what BattleRun tells every world. Any thread reads
// the newest; a reference to it stays good until the same thread asks again.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "platform/fixed.h"
#include "platform/object.h"

enum class ShowTypeEnum;

struct TownPath : Object {  // of somebody who comes into the town
  std::vector<TSVector> points;
};

struct TownRun {
  struct Store {
    struct Refresh {  // what the next offers cost
      int cost = 0, free = 0;
      bool operator==(const Refresh&) const = default;
    };
    std::vector<int> sales;  // what is on each shelf; 0: nothing
    Refresh refresh;
  };
  struct Rack {
    std::array<int, 5> weapons{};  // on each of its places; 0: none
    bool isOpen = false;           // else the smithy has to be raised before anybody takes one
  };
  std::optional<bool> isOnTour;         // the traveller; none as long as the server has not said it
  std::optional<Store> store;           // the merchant's; likewise
  Rack rack;                            // for the player's weapons
  std::map<ShowTypeEnum, int> adsLeft;  // today, by what they pay for; what is missing has no limit
  bool visitsFriend = false;            // then nothing and nobody here is to be used

  bool CanPlayAd(ShowTypeEnum kind) const {
    const auto left = adsLeft.find(kind);
    return left == adsLeft.end() || left->second > 0;
  }

  static void Publish(const std::function<void(TownRun& town)>& change);  // main thread; what else is in it stays
  static const TownRun& Get();
};
