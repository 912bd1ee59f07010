// What the features of the lobby tell the town's world: the merchant's goods, the weapon rack and others. BattleContext
// has what all worlds need.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "platform/fixed.h"
#include "platform/object.h"

enum class ShowTypeEnum;

struct TownPath : Object {  // a path of a person of the town
  std::vector<TSVector> points;
};

struct TownContext {
  struct Store {
    struct Refresh {      // the price of new goods
      int cost = 0;       // coins, when freeCount is used up
      int freeCount = 0;  // how many times new goods are still free
      bool operator==(const Refresh&) const = default;
    };
    std::vector<int> saleIDs;  // for each shelf, an id of DT_SaleItem. 0: nothing
    Refresh refresh;
  };
  struct Rack {
    std::array<int, 5> weapons{};  // for each place, the item id of its weapon. 0: none
    bool isOpen = false;           // false: the player needs a better smithy before he can take weapons
  };
  std::optional<bool> isTravellerOnTour;  // person 2001 is away. Empty: the server hasn't told yet
  std::optional<Store> store;             // of the merchant. Empty: the server hasn't told yet
  Rack rack;                              // the player's weapon rack
  std::map<ShowTypeEnum, int> adsLeft;    // for today, by what an ad pays for. A missing entry: no limit
  bool isVisitingFriend = false;          // this is a friend's town, and the player can't use anything

  bool CanPlayAd(ShowTypeEnum kind) const {
    const auto left = adsLeft.find(kind);
    return left == adsLeft.end() || left->second > 0;
  }

  static void Publish(const std::function<void(TownContext& town)>& change);  // main thread only
  // The newest state. Any thread may call this. The reference is valid until the same thread calls it again.
  static const TownContext& Get();
};
