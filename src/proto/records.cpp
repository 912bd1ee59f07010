// What the records are made of, for whoever visits them.
#include "proto/account.h"
#include "proto/activity.h"
#include "proto/bag.h"
#include "proto/battle_end.h"
#include "proto/battle_items.h"
#include "proto/battle_room.h"
#include "proto/counts.h"
#include "proto/envelope.h"
#include "proto/farm.h"
#include "proto/frame_sync.h"
#include "proto/friend.h"
#include "proto/mail.h"
#include "proto/museum.h"
#include "proto/npc.h"
#include "proto/role.h"
#include "proto/shop.h"
#include "proto/single_play.h"
#include "proto/tars_visitors.h"
#include "proto/task.h"
#include "proto/team_room.h"
#include "proto/weapon.h"
#include "proto/zone.h"

#define RECORD(name, ...)                                                      \
  void name::Visit([[maybe_unused]] TarsWriter& visitor) const { __VA_ARGS__ } \
  void name::Visit([[maybe_unused]] TarsReader& visitor) { __VA_ARGS__ }       \
  void name::Visit([[maybe_unused]] TarsPrinter& visitor) const { __VA_ARGS__ }
#define F(tag, type, name, ...) visitor.Field(tag, #name, name, FieldRule::Plain);
#define REQUIRED(tag, type, name, ...) visitor.Field(tag, #name, name, FieldRule::Required);
#define SECRET(tag, type, name, ...) visitor.Field(tag, #name, name, FieldRule::Secret);
#define TSaleItem TUnsentSaleItem  // as in proto/shop.h
#include "proto/all_records.inc"
#undef TSaleItem
