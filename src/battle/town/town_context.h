// What the features of the lobby tell the town's world: the merchant's offers, the weapon rack and others.
// BattleContext has what all worlds need.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "platform/fixed.h"
#include "platform/object.h"

enum class ShowTypeEnum;

struct TownPath : Object {  // on which a person of the town walks
  std::vector<TSVector> points;
};

struct TownContext {
  struct Store {
    struct Refresh {                // the price for new offers
      int cost = 0, freeCount = 0;  // of the next time; how many times are free before that
      bool operator==(const Refresh&) const = default;
    };
    std::vector<int> saleIDs;  // on each shelf, an id of DT_SaleItem; 0: nothing
    Refresh refresh;
  };
  struct Rack {
    std::array<int, 5> weapons{};  // the item on each of its places; 0: none
    bool isOpen = false;           // false: the player needs a better smithy before he can take weapons
  };
  std::optional<bool> isTravellerOnTour;  // person 2001 travels; empty: the server hasn't told yet
  std::optional<Store> store;             // the merchant's; empty: the server hasn't told yet
  Rack rack;                              // for the player's weapons
  std::map<ShowTypeEnum, int> adsLeft;    // today, by what an ad pays for; a missing entry: no limit
  bool isVisitingFriend = false;          // this is a friend's town, and the player can't use anything

  bool CanPlayAd(ShowTypeEnum kind) const {
    const auto left = adsLeft.find(kind);
    return left == adsLeft.end() || left->second > 0;
  }

  static void Publish(const std::function<void(TownContext& town)>& change);  // main thread only
  // The newest state. Any thread may call this. The reference is valid until the same thread calls it again.
  static const TownContext& Get();
};
