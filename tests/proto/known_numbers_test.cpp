// Names whose numbers are known outside the client: to servers, stored files, the game's tables and plugins. All other
// tests use the names, so only these tests notice if such a number changes by mistake. Add each name that a test uses.
#include <gtest/gtest.h>

#include "battle/ai/engine/reusable_effect.h"
#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/ai_entity.h"
#include "battle/level/drop_chances.h"
#include "battle/level/map_file.h"
#include "battle/level/object_ids.h"
#include "battle/objects/theme_hazards.h"
#include "battle/skill/area_effects.h"
#include "battle/skill/elem_bomb_data.h"
#include "battle/skill/passive_cfg.h"
#include "battle/skill/skill_comp.h"
#include "battle/skilldata/skill_records.h"
#include "battle/sync/battle_messages.h"
#include "battle/town/award_box.h"
#include "battle/town/merchant.h"
#include "battle/town/people.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/config_mgr.h"
#include "battle/world/hit.h"
#include "config/common_text.h"
#include "config/curve_group.h"
#include "lobby/activity/active_moudle.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/bounty/npc_reward_task_module.h"
#include "lobby/farm/farm_module.h"
#include "lobby/first_steps/battle_guide_module.h"
#include "lobby/real_name/real_name_module.h"
#include "lobby/services/ads.h"
#include "lobby/team/team_up_module.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "net/rudp_packets.h"
#include "platform/formats/protobuf.h"
#include "platform/net/socket.h"
#include "proto/enums.h"
#include "proto/messages.h"
#include "shell/app/layers.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/player_input.h"
#include "shell/events/windows.h"
#include "view/controls/skill_btns.h"

namespace {

// One expected pair: the number that a name has in the code, and the number that others rely on.
// Both are plain ints, so names of unrelated enums and integer constants fit into the same list.
struct KnownNumber {
  // The constructor is a template, so each entry deduces the type of its own name. The cast
  // int(name) is needed for scoped enums, which do not turn into an int by themselves. It also
  // cuts: a constant 2.9 would be stored as 2, and a value beyond the range of int would not
  // survive. The constructor is not explicit, because entries such as {eRUDP_CS_SYN, 16} are
  // converted from bare braces. In number(number), the inner name is the parameter.
  KnownNumber(auto name, int number) : inCode(int(name)), number(number) {}
  // The order of the two members matters, as the loop in ExpectNumbers unpacks them by position.
  // Exchanged, the comparison would still work, but a failure would print the wrong value as the
  // expected one.
  int inCode, number;
};
// Compares the pairs one by one. EXPECT_EQ does not stop the test, so one run reports each wrong
// number of this list and of the lists after it. A failure prints the two values and the text in
// what, but not the name of the constant: look for the expected number in the list with that
// label. An empty list passes, and a number that occurs twice is not noticed.
void ExpectNumbers(const char* what, std::initializer_list<KnownNumber> names) {
  // The names in the brackets are bound in the order of declaration, so inCode is the value from
  // the client's headers and number the literal written in this file.
  for (const auto& [inCode, number] : names) EXPECT_EQ(inCode, number) << what;
}

}  // namespace

// Both ends of a connection compare numbers and not names. A failure here therefore means that the
// enum has moved. Correcting the literal instead would only hide that this client no longer
// understands the others.
TEST(KnownNumbers, AreThoseOfTheBattleServerAndOfTheOtherPlayers) {
  // The numbers ascend with gaps: 18, 33 and 34, for example, are not listed. A gap only says that
  // no name is given for it here, not that the number is free for a new kind of packet.
  ExpectNumbers("kinds of packets", {{eRUDP_CS_SYN_ACK, 2},
                                     {eRUDP_CS_SYN, 16},
                                     {eRUDP_SC_SYN2, 17},
                                     {eRUDP_CS_FIN, 19},
                                     {eRUDP_SC_FIN2, 20},
                                     {eRUDP_SC_KEEPALIVE, 21},
                                     {eRUDP_CS_KEEPALIVE_ACK, 22},
                                     {eRUDP_CS_DATA, 32},
                                     {eRUDP_SC_DataAck, 35},
                                     {eRUDP_DataNAck, 36}});
  // These run from 0 to 8 without a gap. If the enum counts by itself, a new value before Drag
  // would push Drag from 7 to 8 and EndDrag to 9, and both entries would fail. A new value belongs
  // at the end.
  ExpectNumbers("what a finger does on the fire button", {{InputUIEventType::None, 0},
                                                          {InputUIEventType::Click, 1},
                                                          {InputUIEventType::Scroll, 2},
                                                          {InputUIEventType::PressDown, 3},
                                                          {InputUIEventType::PressUp, 4},
                                                          {InputUIEventType::LongPress, 5},
                                                          {InputUIEventType::BeginDrag, 6},
                                                          {InputUIEventType::Drag, 7},
                                                          {InputUIEventType::EndDrag, 8}});
  // Not to be mixed up with the next list, which has five of these names with other numbers.
  // Attack takes 0 here, so the others stand one higher: Interaction is 1 here and 0 there,
  // TransformWeapon 5 and 4.
  ExpectNumbers("action buttons", {{SkillBtns::Attack, 0},
                                   {SkillBtns::Interaction, 1},
                                   {SkillBtns::ActiveSkill, 2},
                                   {SkillBtns::Weapon, 3},
                                   {SkillBtns::Synthesis, 4},
                                   {SkillBtns::TransformWeapon, 5}});
  // A cast from SkillBtns would choose the neighbour: SkillBtns::ActiveSkill is 2, and 2 means
  // Weapon here. To get from a button to its action, subtract 1, and treat Attack separately,
  // since it would become -1.
  ExpectNumbers("what the buttons do", {{SkillComp::Interaction, 0},
                                        {SkillComp::ActiveSkill, 1},
                                        {SkillComp::Weapon, 2},
                                        {SkillComp::Synthesis, 3},
                                        {SkillComp::TransformWeapon, 4}});
  // One enum holds both directions, G2C and C2G, so a number may be used only once across the two.
  ExpectNumbers("messages of the development server",
                {{EMsgSC::G2C_GameStartInfo, 40}, {EMsgSC::C2G_FinishedLevel, 44}});
  // A list with a single name still needs two pairs of braces: the outer one makes the list and
  // the inner one the entry.
  ExpectNumbers("states of its battles", {{EGameState::Loading, 1}});
}

// The using enum lets the ids of E_MSG_ID stand without their scope, and only inside this test.
// The enums in the later lists are not covered by it and are written as their own declarations
// require.
TEST(KnownNumbers, AreThoseOfTheLobbyServer) {
  using enum E_MSG_ID;
  // Sorted by number, which makes it easy to see where a new id belongs and whether it is taken
  // already. The test itself would accept two names with the same id. The odd spellings, such as
  // QUEYR or UPDATA, have to match the enum or the file does not compile, but a name can be
  // corrected in both places without any effect on the test, because only the number is compared.
  ExpectNumbers("ids of messages", {{E_MSG_ID_HELLO, 1},
                                    {E_MSG_ID_ENTER_GAME, 2},
                                    {E_MSG_ID_PUSH_KICKEDOUT, 5},
                                    {E_MSG_ID_PUSH_RELOGIN, 12},
                                    {E_MSG_ID_PUSH_MSG_ANTI, 14},
                                    {E_MSG_ID_ANTI_AUTHENTICATION, 16},
                                    {E_MSG_ID_ZERO_TIME_NOTIFY, 17},
                                    {E_MSG_ID_REPORT_NEW_PLAYER, 19},
                                    {E_MSG_ID_UPDATE_WEAPON_SLOT, 265},
                                    {E_MSG_ID_QUERY_WEAPON_INFO, 266},
                                    {E_MSG_ID_WEAPON_PLAT_PICK, 267},
                                    {E_MSG_ID_WATCH_AD, 268},
                                    {E_MSG_ID_REBIRTH, 269},
                                    {E_MSG_ID_GET_ALL_ROLE, 514},
                                    {E_MSG_ID_UPGRADE_ROLE, 517},
                                    {E_MSG_ID_SET_NEWBIE_STEP, 518},
                                    {E_MSG_ID_SELECT_ROLE_NEWBIE, 520},
                                    {E_MSG_ID_STORE_UP, 1025},
                                    {E_MSG_ID_STORE_DELETE, 1026},
                                    {E_MSG_ID_STORE_QUERY, 1028},
                                    {E_MSG_ID_CHANGE_NOTIFY, 1029},
                                    {E_MSG_ID_CHANGE_ITEM_NUM, 1030},
                                    {E_MSG_ID_GET_BAG_LIST, 1031},
                                    {E_MSG_ID_BAG_SWAP, 1032},
                                    {E_MSG_ID_BAG_TIDY, 1033},
                                    {E_MSG_ID_ITEM_WEAR_UPDATA, 1041},
                                    {E_MSG_ID_BATCH_CHANGE_ITEM_NUM, 1042},
                                    {E_MSG_ID_QUERY_FARM_INFO, 1281},
                                    {E_MSG_ID_FARMING, 1282},
                                    {E_MSG_ID_FARM_GET, 1285},
                                    {E_MSG_ID_QUERY_ONE_FARM, 1286},
                                    {E_MSG_ID_QUERY_PASTURE_INFO, 1288},
                                    {E_MSG_ID_PASTURE_GRAZE, 1296},
                                    {E_MSG_ID_PASTURE_QUERY_ONE, 1297},
                                    {E_MSG_ID_PASTURE_PICKUP_SHIT, 1300},
                                    {E_MSG_ID_PASTURE_REAP, 1301},
                                    {E_MSG_ID_REPORT_ACHI, 1538},
                                    {E_MSG_ID_ACTIVATE_ACHI, 1539},
                                    {E_MSG_ID_GET_HONOR_AWARD, 1541},
                                    {E_MSG_ID_CHANGE_SHOW_ACHI, 1542},
                                    {E_MSG_ID_GET_FRIEND_LIST, 1793},
                                    {E_MSG_ID_AGREE_FOR_FRIEND, 1797},
                                    {E_MSG_ID_INVITE_FRIEND_PVP, 1801},
                                    {E_MSG_ID_VISIT_FRIEND, 1809},
                                    {E_MSG_ID_SEND_FRIEND_MSG, 1810},
                                    {E_MSG_ID_WORKSHOP_UP_LEVEL, 2306},
                                    {E_MSG_ID_WORKSHOP_MERGER, 2307},
                                    {E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO, 2561},
                                    {E_MSG_ID_GET_NPC_DAY_AWARD, 2564},
                                    {E_MSG_ID_DISPATCH_TOUR, 2565},
                                    {E_MSG_ID_GET_TUMEIMEI_NPC_INFO, 2566},
                                    {E_MSG_ID_HHZ_STORE, 2567},
                                    {E_MSG_ID_DRAW_DAY_TASK_AWARD, 2568},
                                    {E_MSG_ID_HHZ_STORE_REFRESH, 2571},
                                    {E_MSG_ID_GET_TASK_INFO, 2818},
                                    {E_MSG_ID_DRAW_TASK_AWARD, 2819},
                                    {E_MSG_ID_REPORT_TASK_PROGRESS, 2821},
                                    {E_MSG_ID_BUY_SALE_ITEM, 3073},
                                    {E_MSG_ID_QUERY_SALE_ITEM_LIST, 3074},
                                    {E_MSG_ID_READ_MAIL, 3329},
                                    {E_MSG_ID_GET_MAIL_LIST, 3330},
                                    {E_MSG_ID_GET_MAILACCESSORY, 3331},
                                    {E_MSG_ID_BATGET_MAILACCESSORY, 3332},
                                    {E_MSG_ID_DEL_MAIL, 3335},
                                    {E_MSG_ID_GM_STRING_COM, 9732},
                                    {E_MSG_ID_LOGIN_BY_NAME, 10003},
                                    {E_MSG_ID_RES_DOWNLOAD, 10202},
                                    {E_MSG_ID_SYS_NOTICES, 10203},
                                    {E_MSG_ID_QUERY_ZONE_LIST, 10301},
                                    {E_MSG_ID_PVP_MATCH_ADD_TEMP_TEAM, 10501},
                                    {E_MSG_ID_PVP_MATCH_CANCEL_TEMP_TEAM, 10502},
                                    {E_MSG_ID_SET_ROOM_STATUS, 10504},
                                    {E_MSG_ID_PVP_MATCH_START, 10505},
                                    {E_MSG_ID_PUSH_PVP_MATCH_TEMP_TEAM, 10508},
                                    {E_MSG_ID_PUSH_PVP_MATCH_START, 10510},
                                    {E_MSG_ID_ACCEPT_JOIN_ROOM, 10513},
                                    {E_MSG_ID_SINGLE_PLAY_START, 10515},
                                    {E_MSG_ID_SINGLE_PLAY_FINISH, 10516},
                                    {E_MSG_ID_GET_MEMBER_INFO_BATCH, 10518},
                                    {E_MSG_ID_SET_WEAPON, 10519}});
  // A request is 0, which is also what a value-initialized variable of this type holds. A kind
  // that was never set can therefore not be told from a request.
  ExpectNumbers("kinds of messages", {{E_MSG_TYPE_REQUEST, 0}, {E_MSG_TYPE_RESPONSE, 1}, {E_MSG_TYPE_NOTIFY, 2}});
  // Success is the only 0 in this list, and the failures are positive. The codes share numbers
  // with the message ids above: 5 is E_SVR_RET_NOT_REGISTER here, but E_MSG_ID_PUSH_KICKEDOUT
  // there. A bare number in a log says nothing until it is known which of the two it is.
  ExpectNumbers("error codes", {{E_SVR_RET_SUCCESS, 0},
                                {E_SVR_RET_FAILED, 1},
                                {E_SVR_RET_DCACHE_SYS_ERROR, 2},
                                {E_SVR_RET_NOT_REGISTER, 5},
                                {E_SVR_RET_PASSWD_ERROR, 9},
                                {E_SVR_RET_GETUSERDATA_FAILED, 10},
                                {E_SVR_RET_NO_SESSION, 12},
                                {E_SVR_RET_LOGIN_OVERLOAD, 13},
                                {E_SVR_RET_NOT_FOUND_SESSION, 14},
                                {E_SVR_RET_ERR_INVALIDPARAM, 16},
                                {E_SVR_RET_TOKEN_EXPIRE, 17},
                                {E_SVR_RET_STOP_SERVICE, 21},
                                {E_SVR_RET_ZONE_MATTAIN, 26},
                                {E_SVR_RET_RES_FILE_NOT_FOUND, 101},
                                {E_SVR_RET_DIAMOND_NOT_ENOUGH, 10006},
                                {E_SVR_RET_BAG_ITEM_FULL, 10102},
                                {E_SVR_RET_GOODS_LIMIT_MAX, 10106},
                                {E_SVR_RET_BAG_POS_ERROR, 10109},
                                {E_SVR_RET_PVP_SYS_ERR, 10509},
                                {E_SVR_RET_MSG_TOO_LONG, 10807},
                                {E_SVR_RET_MAIL_DUPLICATE_READ, 12003},
                                {E_SVR_RET_MAIL_HAS_OVER, 12005},
                                {E_SVR_RET_MAIL_NOT_READ, 12012}});
  ExpectNumbers("platforms", {{E_OPEN_PLAT_TYPE_TRAVIK, 41}});
  // Counting begins at 1, so a field that was left at 0 matches none of the five kinds.
  ExpectNumbers("files to update", {{E_RES_PKG_TYPE_BIN, 1},
                                    {E_RES_PKG_TYPE_PIC, 2},
                                    {E_RES_PKG_TYPE_CONF, 3},
                                    {E_RES_PKG_TYPE_AUDIO, 4},
                                    {E_RES_PKG_TYPE_APK, 5}});
  // Exchanging 1 and 2 would still compile and run, but it would turn a FORCE into an OPTION and
  // the other way round. 0 stands for no update, so an unset value asks for nothing.
  ExpectNumbers("updates of the application", {{E_CLIENT_VERSION_UPDATE_TYPE_NO, 0},
                                               {E_CLIENT_VERSION_UPDATE_TYPE_FORCE, 1},
                                               {E_CLIENT_VERSION_UPDATE_TYPE_OPTION, 2}});
  // The numbers run from 1 to 16 without a gap. The last name is spelled NotifyTYPE, so a search
  // for NotifyType_ that respects case finds only fifteen of them.
  ExpectNumbers("what a notification has changed", {{NotifyType_System, 1},
                                                    {NotifyType_Profile, 2},
                                                    {NotifyType_Item, 3},
                                                    {NotifyType_EquipmentAdd, 4},
                                                    {NotifyType_EquipmentDel, 5},
                                                    {NotifyType_Role, 6},
                                                    {NotifyType_Skin, 7},
                                                    {NotifyType_Skill, 8},
                                                    {NotifyType_Buff, 9},
                                                    {NotifyType_Charge, 10},
                                                    {NotifyType_Task, 11},
                                                    {NotifyType_TimedItem, 12},
                                                    {NotifyType_Privilege_Card, 13},
                                                    {NotifyType_Store, 14},
                                                    {NotifyType_Npc, 15},
                                                    {NotifyTYPE_Npc_Lvl, 16}});
  // Only the three kinds that are named here are fixed. The jump from 3 to 7 leaves open what lies
  // between.
  ExpectNumbers("kinds of items",
                {{E_SERVER_ITEM_TYPE_BASE_ITEM, 2}, {E_SERVER_ITEM_TYPE_EQUIPMENT, 3}, {E_SERVER_ITEM_TYPE_ROLE, 7}});
  // Other is 0, so an origin that was not set counts as Other and not as Battle.
  ExpectNumbers("who changes the items", {{OrginType::Other, 0}, {OrginType::Battle, 1}});
  // Eleven lists, numbered from 0 to 10. ALL has a number like the others, so a loop over the
  // single lists has to begin at 1.
  ExpectNumbers("lists of goods", {{EN_SALE_TYPE_ALL, 0},
                                   {EN_SALE_TYPE_HHZ, 1},
                                   {EN_SALE_TYPE_DJSD, 2},
                                   {EN_SALE_TYPE_DAY_SELECTION, 3},
                                   {EN_SALE_TYPE_CHARGE, 4},
                                   {EN_SALE_TYPE_AD, 5},
                                   {EN_SALE_TYPE_DIAMON, 6},
                                   {EN_SALE_TYPE_GOLD, 7},
                                   {EN_SALE_TYPE_VIT, 8},
                                   {EN_SALE_TYPE_LIMIT_ITEM, 9},
                                   {EN_SALE_TYPE_MYSTICAL, 10}});
  // This is a limit and not a kind, but int(name) takes a constant as well as an enumerator, so it
  // can use the same check.
  ExpectNumbers("farm", {{Farm_Module::MaxSoildNum, 18}});
  // The order is not the course of growing or unlocking: GROWN (6) comes after LOCK (5), and
  // CAN_UNLOCK (4) before it. A comparison such as status >= EN_SOIL_STATUS_CAN_UNLOCK would take
  // a grown plot for a locked one, so compare with single values.
  ExpectNumbers("plots", {{EN_SOIL_STATUS_DEFAULT, 0},
                          {EN_SOIL_STATUS_DRY, 1},
                          {EN_SOIL_STATUS_USEING, 2},
                          {EN_SOIL_STATUS_HUAFEI, 3},
                          {EN_SOIL_STATUS_CAN_UNLOCK, 4},
                          {EN_SOIL_STATUS_LOCK, 5},
                          {EN_SOIL_STATUS_GROWN, 6}});
  // Here the numbers do rise with the age of the animal. GROWN is 2, while the GROWN of a plot is
  // 6, so the two enums can't stand in for each other.
  ExpectNumbers("animals", {{EN_ANIMAL_STATUS_SMALL, 0}, {EN_ANIMAL_STATUS_MID, 1}, {EN_ANIMAL_STATUS_GROWN, 2}});
  // The names have two different prefixes but share one row of numbers. MAX is one past the last
  // workshop: with 0, 1 and 2 in use it is 3. A fourth workshop would take the 3, and this entry
  // would have to become 4.
  ExpectNumbers(
      "workshops",
      {{E_WORKSHOP_TYPE_PROP, 0}, {E_ITEM_USE_TYPE_SMITHY, 1}, {E_ITEM_USE_TYPE_KITCHEN, 2}, {E_WORKSHOP_TYPE_MAX, 3}});
  // Slots count from 1. Whoever uses a slot as an index into an array has to subtract 1, or Slot_5
  // would reach behind an array of five.
  ExpectNumbers("weapon rack", {{WeaponPlatform_Module::Slot_1, 1},
                                {WeaponPlatform_Module::Slot_2, 2},
                                {WeaponPlatform_Module::Slot_3, 3},
                                {WeaponPlatform_Module::Slot_4, 4},
                                {WeaponPlatform_Module::Slot_5, 5}});
  // The states rise as a task goes on, from 0 to 3. A new state in between would shift those
  // behind it.
  ExpectNumbers("states of tasks", {{E_TASK_STATE_INITIALIZE, 0},
                                    {E_TASK_STATE_PROGRESS, 1},
                                    {E_TASK_STATE_FINISHED, 2},
                                    {E_TASK_STATE_ALREADY, 3}});
  // Bounties have an enum of their own, though it also runs from 0 to 3. The compiler does not tie
  // it to the states of tasks above, so a change to one of them has to be considered for the other
  // separately.
  ExpectNumbers("states of bounties", {{TaskStateType::NoGetTask, 0},
                                       {TaskStateType::IsDoingTask, 1},
                                       {TaskStateType::CanGetReward, 2},
                                       {TaskStateType::AlreadyGetReward, 3}});
  // The goals begin at 1001, far away from the 0 of the invalid one. An unset goal is thus invalid
  // and is not mistaken for a dialog.
  ExpectNumbers("goals of tasks", {{E_TASK_TARGET_INVAILD, 0},
                                   {E_TASK_TARGET_DIALOG, 1001},
                                   {E_TASK_TARGET_KILL, 1002},
                                   {E_TASK_TARGET_GAME, 1003},
                                   {E_TASK_TARGET_RESCUE, 1004},
                                   {E_TASK_TARGET_COST, 1005},
                                   {E_TASK_TARGET_ONLINE_GAME, 1006}});
  // The numbers 4 and 6 to 14 are left out here. PASS_CUSTOMS therefore needs its 15 written in
  // the enum unless other names fill the gap, since plain counting would give it 6.
  ExpectNumbers("achievements", {{EN_ACHI_TYPE_TIME_PASS, 1},
                                 {EN_ACHI_TYPE_KILL_NUM, 2},
                                 {EN_ACHI_TYPE_PASS_COUNT, 3},
                                 {EN_ACHI_TYPE_CHOP_TREE_COUNT, 5},
                                 {EN_ACHI_TYPE_PASS_CUSTOMS, 15}});
  ExpectNumbers("activities", {{ActiveType::BattleMultiReward, 10001}});
  // Kinds begin at 1 but the states in the next list at 0. A mail with both fields at 0 would have
  // a valid state, NORMAL, and none of these three kinds.
  ExpectNumbers("kinds of mails",
                {{E_MAIL_TYPE_FRIEND_MAIL, 1}, {E_MAIL_TYPE_SYS_MAIL, 2}, {E_MAIL_TYPE_SYS_BUSI_MAIL, 3}});
  ExpectNumbers("states of mails",
                {{E_MAIL_STATUS_NORMAL, 0}, {E_MAIL_STATUS_READ, 1}, {E_MAIL_STATUS_AWARD, 2}, {E_MAIL_STATUS_DEL, 3}});
  ExpectNumbers("first steps", {{NewbieType::Intro, 0}, {NewbieType::FirstHero, 1}, {NewbieType::TutorialBattle, 2}});
  // This says what the player gets an ad for. The last test has QVAdTypeEnum, which says how an ad
  // is shown and also runs from 0 to 6. As bare ints they are easily mixed up: 1 is Pasture here
  // and Reward there.
  ExpectNumbers("purposes of ads", {{ShowTypeEnum::Fram, 0},
                                    {ShowTypeEnum::Pasture, 1},
                                    {ShowTypeEnum::DIQIFreeRefresh, 2},
                                    {ShowTypeEnum::DIQIFreeBuy, 3},
                                    {ShowTypeEnum::Item, 4},
                                    {ShowTypeEnum::SKill, 5},
                                    {ShowTypeEnum::SignDaily, 6}});
  // The numbers are not sorted by age, and NONE (3) stands between MINORS and CHILDREN. A test
  // like age >= EN_AUTH_MINORS would thus also catch NONE, so each value has to be compared by
  // itself.
  ExpectNumbers(
      "ages",
      {{EN_AUTH_ADULTS, 1}, {EN_AUTH_MINORS, 2}, {EN_AUTH_NONE, 3}, {EN_AUTH_CHILDREN, 4}, {EN_AUTH_INFANCY, 5}});
  // Neither value is 0, so as a condition both count as true. The code has to compare with
  // MustStop and can't just ask whether there is a notice.
  ExpectNumbers("notices for minors", {{RealName_Module::MayContinue, 1}, {RealName_Module::MustStop, 2}});
  // A status that was left at 0 means a public room. A private one has to be set to 1 explicitly.
  ExpectNumbers("rooms of teams", {{TeamUp_Module::OPENSTATUS_PUB, 0}, {TeamUp_Module::OPENSTATUS_PVT, 1}});
}

// Files that were written earlier keep the old numbers, so a changed enum would read them as
// something else without an error. The aliases shorten nested enums, and the using directive
// serves the list of protocol buffer fields, whose names are written without Protobuf.
TEST(KnownNumbers, AreThoseOfStoredFiles) {
  using Action = QVSkillEditor::SkillAction::ActionType;
  using Path = QVSkillEditor::SkillPath::PathType;
  using namespace Protobuf;
  // The 25 actions run from 0 to 24, three to a line. Each line therefore starts with a multiple
  // of 3, for example CHARGE with 18 in the seventh line, which shows at once if an entry was lost
  // or doubled.
  ExpectNumbers("actions of skills",
                {{Action::UNKNOWN, 0},         {Action::PLAY_ACTION, 1},     {Action::PLAY_EFFECT, 2},
                 {Action::HIT_POINT, 3},       {Action::MOVE_LIMIT, 4},      {Action::CANCEL_LIMIT, 5},
                 {Action::ADD_BUFF, 6},        {Action::MAKE_SKILL, 7},      {Action::WAIT_COMBO, 8},
                 {Action::PLAY_SOUND, 9},      {Action::SHOW_WARNING, 10},   {Action::JUMP, 11},
                 {Action::SUMMONED, 12},       {Action::EMIT_PARTICLE, 13},  {Action::CAMERA_SHAKE, 14},
                 {Action::CAMERA_BLUR, 15},    {Action::CAMERA_BLACK, 16},   {Action::SLOW_ACTION, 17},
                 {Action::CHARGE, 18},         {Action::THUNDER_LINK, 19},   {Action::RANGE_HATRED, 20},
                 {Action::REPLACE_WEAPON, 21}, {Action::DURATION_SCALE, 22}, {Action::CALL_BULLET, 23},
                 {Action::SUMMON_ASSIST, 24}});
  // NONE is 0 and a straight LINE is 1, so a path that was not set differs from a straight one.
  ExpectNumbers("ways of particles", {{Path::NONE, 0},
                                      {Path::LINE, 1},
                                      {Path::FOLLOW, 2},
                                      {Path::HELIX, 3},
                                      {Path::SCALE, 4},
                                      {Path::PARABOLA, 5},
                                      {Path::FIXED_POSITION, 6}});
  // These are not the numbers of the colliders further down: a box is 2 here and 0 there, a
  // capsule 5 here and 1 there. A shape has to be translated case by case and can't be cast.
  ExpectNumbers("shapes", {{ShapeType::NONE, 0},
                           {ShapeType::CIRCLE, 1},
                           {ShapeType::BOX, 2},
                           {ShapeType::SECTOR, 3},
                           {ShapeType::TRIANGLE, 4},
                           {ShapeType::Capsule, 5}});
  // Each value is a single bit, so targets can be added up without becoming ambiguous: Enemies and
  // Friends give 1 + 2 = 3, which is no target of its own. A new one must take an unused power of
  // two. The 8 is not listed here, so look at the enum before using it.
  ExpectNumbers("targets of areas", {{EffectEntity::Enemies, 1},
                                     {EffectEntity::Friends, 2},
                                     {EffectEntity::OnlyCaller, 4},
                                     {EffectEntity::Bullets, 16}});
  // The order is not that of a walk through the level, as the end (2) comes before the boss (3).
  // Compare rooms for equality and not by size.
  ExpectNumbers("rooms of maps", {{ERoomType::eRoomStart, 0},
                                  {ERoomType::eMonster, 1},
                                  {ERoomType::eRoomEnd, 2},
                                  {ERoomType::eBoss, 3},
                                  {ERoomType::eEvent, 4},
                                  {ERoomType::eShopping, 5}});
  // The portal (10501) lies between the two kinds of doors, 10500 and 10502. A check for a range
  // from door to doorAlongX would take a portal for a door.
  ExpectNumbers("objects of maps", {{ObjectIds::wallBlock, 10000},
                                    {ObjectIds::door, 10500},
                                    {ObjectIds::portal, 10501},
                                    {ObjectIds::doorAlongX, 10502},
                                    {ObjectIds::water, 10600},
                                    {ObjectIds::cage, 10900}});
  // The two constants belong to different classes and yet share one range of ids. A new object of
  // the town must avoid both.
  ExpectNumbers("objects of the town", {{MerchantShelf::FirstID, 50015}, {DailyAwardChest::Type, 50250}});
  ExpectNumbers("colliders", {{CostomColliderType::Box, 0}, {CostomColliderType::Capsule, 1}});
  // This list is not sorted: 8, 25, 11, 15, 12, 24, 9. Read all of it before giving a number to
  // another layer, because the test does not notice two layers with the same one.
  ExpectNumbers("layers of bodies", {{CLayerMgr::Player, 8},
                                     {CLayerMgr::Monster, 25},
                                     {CLayerMgr::MapOutWall, 11},
                                     {CLayerMgr::Stone, 15},
                                     {CLayerMgr::Bullet, 12},
                                     {CLayerMgr::Hide, 24},
                                     {CLayerMgr::Map, 9}});
  // The enum and the pictures in the template have to be reordered together. If only one of them
  // changes, people show the wrong picture, and this test notices only a change of the enum.
  ExpectNumbers("pictures over people, in the order of their template", {{NPCHintState::None, 0},
                                                                         {NPCHintState::NotReceive, 1},
                                                                         {NPCHintState::NotFinish, 2},
                                                                         {NPCHintState::FinishNotCommit, 3}});
  // The encoding of protocol buffers fixes these. The kind takes the lowest three bits of the key
  // before a field, and the number of the field stands above them: field 1 with lengthDelimited
  // gives 1 * 8 + 2 = 10.
  ExpectNumbers("fields of protocol buffers",
                {{varint, 0}, {fixed64, 1}, {lengthDelimited, 2}, {startGroup, 3}, {endGroup, 4}, {fixed32, 5}});
  // Compared directly and not through ExpectNumbers, whose cast to int would cut a fraction off:
  // there, 1000.5 would pass as 1000.
  EXPECT_EQ(CurveGroup::maxSlope, 1000);
}

// Rows of the tables refer to these numbers. If one of them changes in the code alone, the row
// still loads but means something else, or nothing.
TEST(KnownNumbers, AreThoseOfTheTables) {
  // Limits for accounts and passwords are interleaved: 200057 is the length of an account, 200059
  // that of a password. A slip by one or two still finds a text, just the wrong one.
  ExpectNumbers("texts", {{ECommonText::eText_ok, 200001},
                          {ECommonText::eText_nameInValid, 200015},
                          {ECommonText::eText_passwordInconformity, 200053},
                          {ECommonText::eText_accountLengthLimit, 200057},
                          {ECommonText::eText_accountWithLetterAndNum, 200058},
                          {ECommonText::eText_passwordLengthLimit, 200059},
                          {ECommonText::eText_accountStartWithLetter, 200060}});
  // The kind can't be derived from the thousands: items (4001) and weapons (4002) both give 4 when
  // divided by 1000.
  ExpectNumbers("pickups", {{EGameObjFoodType::eGold, 2001},
                            {EGameObjFoodType::eExp, 3001},
                            {EGameObjFoodType::eItem, 4001},
                            {EGameObjFoodType::eWeapon, 4002},
                            {EGameObjFoodType::eMg, 5001},
                            {EGameObjFoodType::eSkill, 6001},
                            {EGameObjFoodType::eBox, 7001}});
  // A second numbering with similar names as the pickups above: a weapon is 3 here and 4002 there,
  // a skill 4 and 6001. The step from 6 to 17 means that a table indexed by these numbers would
  // have holes.
  ExpectNumbers("kinds of drops", {{PropType::eCurrency, 1},
                                   {PropType::eItem, 2},
                                   {PropType::eWeapon, 3},
                                   {PropType::eSkill, 4},
                                   {PropType::eBuff, 5},
                                   {PropType::eBox, 6},
                                   {PropType::eWarehourseItem, 17}});
  // Gold is 1 here and GoldCoin is 1 in the next list, but that is the only number they share.
  // Mana (3) and Experience (5) are no coins there.
  ExpectNumbers("drops that go into no bag", {{NoItem::Gold, 1}, {NoItem::Mana, 3}, {NoItem::Experience, 5}});
  ExpectNumbers(
      "coins", {{CoinType::GoldCoin, 1}, {CoinType::LumoCoin, 2}, {CoinType::LumoBeans, 10}, {CoinType::AdTicket, 12}});
  // 3 and 8 are not listed, so counting from EHill to EMagic also meets numbers without a name
  // here.
  ExpectNumbers("themes of rooms", {{HazardTheme::EHill, 2},
                                    {HazardTheme::EDesert, 4},
                                    {HazardTheme::EEarthCore, 5},
                                    {HazardTheme::EIce, 6},
                                    {HazardTheme::EOcean, 7},
                                    {HazardTheme::EBiohazard, 9},
                                    {HazardTheme::EMagic, 10}});
  // Unlike the targets of areas, these are not bits. Thunder and fire joined by | would give 1 | 2
  // = 3, which is eIce, while the mixture has its own number, 5.
  ExpectNumbers("elements", {{GameBattleElementEnum::eNone, 0},
                             {GameBattleElementEnum::eThunder, 1},
                             {GameBattleElementEnum::eFire, 2},
                             {GameBattleElementEnum::eIce, 3},
                             {GameBattleElementEnum::ePoison, 4},
                             {GameBattleElementEnum::eThunderFire, 5}});
  // Even and Odd are not the remainder of the floor divided by 2. Floor 7 leaves 1, which would
  // mean Monster here, while Odd is 3.
  ExpectNumbers("floors on which an attribute recovers", {{LayerRecoverCheckType::Invalid, 0},
                                                          {LayerRecoverCheckType::Monster, 1},
                                                          {LayerRecoverCheckType::Even, 2},
                                                          {LayerRecoverCheckType::Odd, 3},
                                                          {LayerRecoverCheckType::Boss, 4}});
  // The names at 3 and 4 differ in more than their ending: the one that attacks is spelled with a
  // double m. A search for Cumulate misses it.
  ExpectNumbers("attacks of guns", {{WeaponRemoteAttackType::Bullet, 0},
                                    {WeaponRemoteAttackType::Magic, 1},
                                    {WeaponRemoteAttackType::Boomerang, 2},
                                    {WeaponRemoteAttackType::CumulateBulletNotAttack, 3},
                                    {WeaponRemoteAttackType::CummulateBulletAttack, 4},
                                    {WeaponRemoteAttackType::CustomBullets, 5},
                                    {WeaponRemoteAttackType::CumulateBulletNotAttack_OnceOne, 6},
                                    {WeaponRemoteAttackType::CenterSeparateBullet, 7},
                                    {WeaponRemoteAttackType::CenterAroundCumulate, 8},
                                    {WeaponRemoteAttackType::SpecialAction, 9},
                                    {WeaponRemoteAttackType::CallBullet, 10}});
  ExpectNumbers("weapons that act by themselves", {{WeaponAttackAIType::AttackAI_Trigger_FollowAttack, 1},
                                                   {WeaponAttackAIType::AttackAI_Auto_Collider, 2}});
  // Boomerang also occurs among the attacks above, but as 2, which is a Bow here. The kind of a
  // weapon and its attack are separate columns of meaning and need separate variables.
  ExpectNumbers("kinds of weapons", {{WeaponSubType::Gun, 1},
                                     {WeaponSubType::Bow, 2},
                                     {WeaponSubType::Fazhang, 3},
                                     {WeaponSubType::Boomerang, 4},
                                     {WeaponSubType::Cast, 5}});
  // There is no 3 in this list. An enum that merely counted on after eParabola would make eLaser 3
  // and shift the rest, so the 4 has to be kept explicitly or by a name in between.
  ExpectNumbers("ways of flying", {{BulletMover::eStraight, 0},
                                   {BulletMover::eRaycast, 1},
                                   {BulletMover::eParabola, 2},
                                   {BulletMover::eLaser, 4},
                                   {BulletMover::eWave, 5},
                                   {BulletMover::eTracking, 6},
                                   {BulletMover::eTrackTargetPos, 7}});
  // One constant is a member of MonsterEntity, the other stands alone, yet both are ids of
  // effects. A mistaken id would go unnoticed by the compiler, as both are mere numbers.
  ExpectNumbers("effects", {{MonsterEntity::FXID_BOMB, 4000212}, {strikeMarkEffect, 4000163}});
  ExpectNumbers("kinds of sounds", {{SoundType::Music, 0}, {SoundType::UISound, 1}, {SoundType::Sound, 2}});
  // These are positions in the list of arguments, counted from 0. Damage is 7, so a complete list
  // has eight arguments. Inserting one in the middle would make the spell read its neighbours'
  // values, for example the bullet as the damage's forerunner buff.
  ExpectNumbers("arguments of the spell ElemBomb", {{ElemBombData::interval, 0},
                                                    {ElemBombData::count, 1},
                                                    {ElemBombData::speed, 2},
                                                    {ElemBombData::radius, 3},
                                                    {ElemBombData::element, 4},
                                                    {ElemBombData::buff, 5},
                                                    {ElemBombData::bullet, 6},
                                                    {ElemBombData::damage, 7}});
}

// The other side of these numbers is code that is not compiled together with the enums, so the
// compiler can't notice when the two drift apart.
TEST(KnownNumbers, AreThoseOfTheSystemAndItsPlugins) {
  ExpectNumbers("kinds of ads", {{QVAdTypeEnum::Splash, 0},
                                 {QVAdTypeEnum::Reward, 1},
                                 {QVAdTypeEnum::Interstitial, 2},
                                 {QVAdTypeEnum::Banner, 3},
                                 {QVAdTypeEnum::FixedNative, 4},
                                 {QVAdTypeEnum::ExpressNative, 5},
                                 {QVAdTypeEnum::Feed, 6}});
  // A single constant needs no label: EXPECT_EQ prints the expression itself, so a failure names
  // SocketFailure::noIPv4Address, which ExpectNumbers could not do.
  EXPECT_EQ(SocketFailure::noIPv4Address, 10057);
}
