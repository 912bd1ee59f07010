// The warehouse of the town with the player's crops, materials and tools, as the lobby server keeps it.
#pragma once

#include "config/row.h"
#include "core/framework/module.h"
#include "proto/bag.h"

struct TItem;
struct TMsgChangeNotify;

class WareHouse_Module : public Module<WareHouse_Module> {
 public:
  struct ModuleData {
    Ref<TMsgRspStoreQuery> msgRspStoreQuery;  // the last list, kept up to date. Null: none has come since the login
    int StoreLevel = 1;                       // of the warehouse; each level has more room
    // StoreLevel may be too low: no list has come yet, or the reply to an upgrade was lost.
    bool mayHaveUpgraded = true;
    bool isStale = false;  // the last request for the list was refused or lost
    int UsedCapacity = 0;  // how many items the warehouse holds
    const Records<TItemParam>& GetAllItem() const;
    int GetItemCount(int id) const;

    struct StoredItem {
      Row<TItem> item;
      int64_t count = 0;
    };
    std::vector<StoredItem> GetSortedItems() const;  // the best quality first
  };

  void Refresh() { SendStoreQueryReq(); }
  void SendStoreQueryReq();
  void RefreshIfStale();  // requests the list again if the last one was refused or lost
  void SendStoreUpReq();  // buys the next level

  // --- nothing here calls these
  void SendStoreDeleteReq(int item, int count);
  void SendStoreExtractReq(int item, int count);  // moves items into the bag

 private:
  void OnCreate() override;
  void OnItemList(const TMsgReqStoreQuery&, const Ref<TMsgRspStoreQuery>& reply);
  void OnUpgraded(const TMsgReqStoreUp&, const Ref<TMsgRspStoreUp>& reply);
  void OnDeleted(const TMsgReqStoreDelete&, const Ref<TMsgRspStoreDelete>& reply);
  void OnExtracted(const TMsgReqStoreExtract&, const Ref<TMsgRspStoreExtract>& reply);
  void ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification);
  void ResetCapacity();  // counts how much is used
};
