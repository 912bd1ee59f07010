// What the player keeps in the warehouse of the town, as the lobby server tells it: crops, materials and tools.
#pragma once

#include "config/row.h"
#include "core/framework/module.h"
#include "proto/bag.h"

struct TItem;
struct TMsgChangeNotify;

class WareHouse_Module : public Module<WareHouse_Module> {
 public:
  struct ModuleData {
    Ref<TMsgRspStoreQuery> msgRspStoreQuery;  // none until the server has answered; its list is kept up to date
    int StoreLevel = 1;
    bool mayHaveGrown = true;  // no list has come yet, or an answer was lost: the next one tells
    bool isStale = false;      // the server has refused its last list
    int UsedCapacity = 0;      // all counts together
    const Records<TItemParam>& GetAllItem() const;
    int GetItemCount(int id) const;

    struct Stored {
      Row<TItem> item;
      int64_t count = 0;
    };
    std::vector<Stored> GetSortedItems() const;  // the best quality first
  };

  void Refresh() { SendStoreQueryReq(); }
  void SendStoreQueryReq();
  void LookAgain();       // for whoever looks into it: asks for what was refused
  void SendStoreUpReq();  // the next level, for its price

  // --- nothing here calls these
  void SendStoreDeleteReq(int item, int count);
  void SendStoreExtractReq(int item, int count);  // into the bag

 private:
  void OnCreate() override;
  void OnQueried(const TMsgReqStoreQuery&, const Ref<TMsgRspStoreQuery>& answer);
  void OnRaised(const TMsgReqStoreUp&, const Ref<TMsgRspStoreUp>& answer);
  void OnDeleted(const TMsgReqStoreDelete&, const Ref<TMsgRspStoreDelete>& answer);
  void OnExtracted(const TMsgReqStoreExtract&, const Ref<TMsgRspStoreExtract>& answer);
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& news);
  void ResetCapacity();
};
