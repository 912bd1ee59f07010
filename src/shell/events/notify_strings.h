// The names of all notifications between features and windows. Use these constants, and no texts. Some names are
// misspelt, and stay so: other parts of the game use them, too.
#pragma once

// Holds the texts that serve as notification names, grouped in one nested struct per feature or
// window. Nothing here has state or runs: the structs act only as scopes, and every member is a
// compile-time pointer to a literal. The scope does not travel with the value, so a receiver gets
// a bare text such as "OPEN_PANEL" and can't tell which struct it came from. That is why the texts
// must differ across the whole struct and not just within one group. The alias N at the end
// shortens the access, as in N::Mode_Role::UpdateData.
struct NotifyStrings {
  // A separate group from SignIn further down: the two share no member and no text, so a constant
  // of one can't replace a constant of the other.
  struct Mode_SignIn {
    // The star must be repeated before each further name. Without it the declarator would be a
    // single const char, and a literal could not initialise it. As static constexpr members they
    // are implicitly inline, so the header can be included in many source files without a
    // definition elsewhere.
    static constexpr const char *SevenDay_RefreshPanel = "SevenDay_RefreshPanel",
                                *SevenDay_RefreshLobbyPanel = "SevenDay_RefreshLobbyPanel";
  };
  struct Mode_NpcRewardTask {
    // The usual pattern for a text is struct name, underscore, constant name: SuccGetReward gives
    // "Mode_NpcRewardTask_SuccGetReward". The prefix keeps short constant names unique once the
    // scope is gone. Several groups depart from it, so read the literal before searching for it
    // elsewhere.
    static constexpr const char *SuccGetReward = "Mode_NpcRewardTask_SuccGetReward",
                                *RefreshTaskPanel = "Mode_NpcRewardTask_RefreshTaskPanel";
  };
  struct Mode_Login {
    // Case counts in these texts: Plat_Login_Rsp holds "Mode_Login_Plat_login_Rsp", with a small l
    // in the second "login". Query_UserInfo_Rsp is the one member here whose text lacks the
    // Mode_Login_ prefix.
    static constexpr const char *Plat_Login_Rsp = "Mode_Login_Plat_login_Rsp",
                                *Plat_Regist_Rsp = "Mode_Login_Plat_Regist_Rsp",
                                *Plat_ZoneList_Rsp = "Mode_Login_Plat_ZoneList_Rsp",
                                *Plat_EnterGame_Rsp = "Mode_Login_Plat_EnterGame_Rsp",
                                *Open_Login_Panel = "Mode_Login_Open_Login_Panel",
                                *Binding_Success = "Mode_Login_Binding_Success",
                                *BindOstrel_Success = "Mode_Login_BindOstrel_Success",
                                *OneKey_Regist = "Mode_Login_OneKey_Regist", *Annoucement = "Mode_Login_Annoucement",
                                *OpenAnnoucement = "Mode_Login_OpenAnnoucement", *VerifyName = "Mode_Login_VerifyName",
                                *OfficialWriteLocal = "Mode_Login_OfficialWriteLocal",
                                *FillAccountInfo = "Mode_Login_FillAccountInfo", *ResetPwd = "Mode_Login_ResetPwd",
                                *Query_UserInfo_Rsp = "Query_UserInfo_Rsp",
                                *OfficialLoginFail = "Mode_Login_OfficialLoginFail";
  };
  // UpdateData and UpdateSkinData are two notifications, "Mode_Role_UpdateData" and
  // "Mode_Role_UpdateSkinData". Whoever listens for one does not thereby hear the other.
  struct Mode_Role {
    // ChangedRole holds "Mode_Role_ChangeRole", without the d of its name. RoleUpgrade, RoleBreak,
    // BrowseSkin and ShowBirth carry no prefix, so a new constant in another group must not take
    // one of these plain texts.
    static constexpr const char *UpdateData = "Mode_Role_UpdateData", *UnlockRole = "Mode_Role_UnlockRole",
                                *ChangedRole = "Mode_Role_ChangeRole", *RoleNotify = "Mode_Role_RoleNotify",
                                *BuyHero = "Mode_Role_BuyHero", *BuySkin = "Mode_Role_BuySkin",
                                *RoleUpgrade = "RoleUpgrade", *RoleBreak = "RoleBreak",
                                *NextRole = "Mode_Role_NextRole", *UpdateSkinData = "Mode_Role_UpdateSkinData",
                                *UpdateBtnSelectHero = "Mode_Role_UpdateBtnSelectHero", *BrowseSkin = "BrowseSkin",
                                *ShowBirth = "ShowBirth";
  };
  struct Mode_WareHouse {
    // Constant and text are identical here, and the names already contain the WareHouse_ prefix.
    // Code therefore reads N::Mode_WareHouse::WareHouse_QueryAll, while the value is just
    // "WareHouse_QueryAll".
    static constexpr const char *WareHouse_StoreUP = "WareHouse_StoreUP",
                                *WareHouse_DeleteItem = "WareHouse_DeleteItem",
                                *WareHouse_ChangeItem = "WareHouse_ChangeItem",
                                *WareHouse_QueryAll = "WareHouse_QueryAll",
                                *WareHouse_StoreExtract = "WareHouse_StoreExtract";
  };
  struct Mode_Farm {
    // The constants repeat the whole struct name, so name and text are equal. SoilState and
    // PlantState are separate notifications.
    static constexpr const char *Mode_Farm_QueryAllInfo = "Mode_Farm_QueryAllInfo",
                                *Mode_Farm_SoilState = "Mode_Farm_SoilState",
                                *Mode_Farm_PlantState = "Mode_Farm_PlantState",
                                *Mode_Farm_GetPlant = "Mode_Farm_GetPlant", *Mode_Farm_ReFresh = "Mode_Farm_ReFresh";
  };
  struct Mode_NPCTask {
    // Mode_NPCTaskInfoUpdate holds "Mode_UserTaskInfoUpdate", so a search for the constant's name
    // does not find uses of the literal. Mode_NPC_InfoUpdate is another notification with a text
    // of its own, and the two are easily confused.
    static constexpr const char *Mode_NPCTask_QueryAllInfo = "Mode_NPCTask_QueryAllInfo",
                                *Mode_CreateSubmitNPC = "Mode_CreateSubmitNPC",
                                *Mode_NPCTaskInfoUpdate = "Mode_UserTaskInfoUpdate",
                                *Mode_NPCTaskShowDetail = "Mode_NPCTaskShowDetail",
                                *Mode_NPC_InfoUpdate = "Mode_NPC_InfoUpdate", *Mode_ShowTaskList = "Mode_ShowTaskList",
                                *Mode_NPCTaskFinish = "Mode_NPCTaskFinish",
                                *Mode_NPCTaskTipsStateUpdate = "Mode_NPCTaskTipsStateUpdate";
  };
  struct Player_Data {
    // One notification for each of three currencies. The texts have no prefix, and each equals its
    // constant.
    static constexpr const char *LumoCoinChange = "LumoCoinChange", *LumoBeanChange = "LumoBeanChange",
                                *AdTicketChange = "AdTicketChange";
  };
  // Mixes prefixed and plain texts: UpdateLevelData, UpdateLevelWearData and
  // StrengthHeroGuideStep2 have no Mode_Equip_ in front, the others do.
  struct Mode_Equip {
    // Two constants differ from their texts by more than the prefix: UpdateLevelWearData holds
    // "UnwearLevelWearData", and WearEquip holds "Mode_Equip_Wear_Equip_Rsp". Melt_Done and
    // Melt_Equip_Rsp are distinct notifications, as are Upgrade, UpgradeWear and UpgradeAttribute.
    static constexpr const char *UpdateLevelData = "UpdateLevelData", *UpdateLevelWearData = "UnwearLevelWearData",
                                *UpdateData = "Mode_Equip_UpdateData", *UnwearEquip = "Mode_Equip_UnwearEquip",
                                *ChooseWear = "Mode_Equip_ChooseWear", *CancelChoose = "Mode_Equip_CancelChoose",
                                *Melt_SelectEquip = "Mode_Equip_Melt_SelectEquip",
                                *Melt_SelectCurEquip = "Mode_Equip_Melt_SelectCurEquip",
                                *Melt_Done = "Mode_Equip_Melt_Done", *EvaluationDone = "Mode_Equip_EvaluationDone",
                                *StrengthHeroGuideStep2 = "StrengthHeroGuideStep2", *Upgrade = "Mode_Equip_Upgrade",
                                *UpgradeWear = "Mode_Equip_UpgradeWear",
                                *UpgradeAttribute = "Mode_Equip_UpgradeAttribute",
                                *WearEquip = "Mode_Equip_Wear_Equip_Rsp", *Melt_Equip_Rsp = "Mode_Equip_Melt_Equip_Rsp";
  };
  // The prefix changes from member to member: Mode_BagItem_, Mode_BoxItem_, Mode_Back_,
  // Mode_Page_, Mode_Shortcut_, BagItem_ and MBagItem_ all occur. The text of a constant can't be
  // derived from its name here, so look it up.
  struct Mode_BagItem {
    // UpdateDataDes is the beginning of UpdateDataDesOne, in the texts too. They are told apart
    // only when the whole text is compared, not just its start.
    static constexpr const char *UpdateData = "Mode_BagItem_UpdateData", *UpdateDataDes = "Mode_BoxItem_UpdateDataDes",
                                *UpdateDataDesOne = "Mode_BoxItem_UpdateDataDesOne",
                                *UpdateBackProp = "Mode_Back_UpdateBackProp",
                                *UpdateBackPage = "Mode_Page_UpdateBackPage",
                                *UpdateShortcutBar = "Mode_Shortcut_UpdateShortcutBar",
                                *UpdateDataRefesh = "Mode_Shortcut_UpdateDataRefesh",
                                *UpdatePlantation = "BagItem_UpdatePlantation",
                                *Chemical_Fertilizer = "MBagItem_Chemical_Fertilizer";
  };
  // Three styles of text stand side by side: "Mode_Shopping_Add_Timer" with the full struct name,
  // "ShoppingShowRedPoint" or "Shopping_Update_Gold" with a short prefix, and plain ones such as
  // "BuySuccess".
  struct Mode_Shopping {
    // Open_Buy_Confirm and BuyConfirm are two notifications, "Mode_Shopping_Open_Buy_Confirm" and
    // "BuyConfirm". Very general texts such as "UpdateAll" are taken by this group, so a second
    // feature that used the same words would share the notification with the shop.
    static constexpr const char *Open_Buy_Confirm = "Mode_Shopping_Open_Buy_Confirm",
                                *Update_Box_State = "Mode_Shopping_Update_Box_State",
                                *Open_Box_Open = "Mode_Shopping_Open_Box_Open",
                                *Update_Day_Selection = "Mode_Shopping_Update_Day_Selection",
                                *Add_Timer = "Mode_Shopping_Add_Timer", *Remove_Timer = "Mode_Shopping_Remove_Timer",
                                *Play_Buy_Animation = "Mode_Shopping_Play_Buy_Animation",
                                *Update_Limit_Item = "Mode_Shopping_Update_Limit_Item",
                                *Update_Shop_Role = "Mode_Shopping_Update_Shop_Role",
                                *Update_AdSlot_Chapter = "Mode_Shopping_Update_AdSlot_Chapter",
                                *Update_Battle_Order = "Mode_Shopping_Update_Battle_Order",
                                *Show_Box_Chance = "Mode_Shopping_Show_Box_Chance",
                                *Open_Box_Diamond_NotEnough = "Open_Box_Diamond_NotEnough",
                                *ShowRedPoint = "ShoppingShowRedPoint", *HideRedPoint = "ShoppingHideRedPoint",
                                *UpdateFreeCount = "ShoppingUpdateFreeCount",
                                *Update_Diamond = "Shopping_Update_Diamond", *Update_Gold = "Shopping_Update_Gold",
                                *Update_Charge_Tip = "Shopping_Update_Charge_Tip", *SetDiamondClick = "SetDiamondClick",
                                *SetShoppingBagClick = "SetShoppingBagClick", *ShowAdSlotPanel = "ShowAdSlotPanel",
                                *CloseAdSlotPanel = "CloseAdSlotPanel", *BuyConfirm = "BuyConfirm",
                                *BuySuccess = "BuySuccess", *UpdateAll = "UpdateAll",
                                *OpenAdShopPanel = "OpenAdShopPanel", *ResetAdAlertFlag = "ResetAdAlertFlag",
                                *BuyAdTicketSuccess = "BuyAdTicketSuccess", *OpenBuyAdTicket = "OpenBuyAdTicket";
  };
  struct Mode_CurrencyGuide {
    // Open_Buy_Confirm also exists in Mode_Shopping, but the prefixes keep the two apart:
    // "Mode_CurrencyGuide_Open_Buy_Confirm" here, "Mode_Shopping_Open_Buy_Confirm" there.
    // Close_CurrencyGuide is the only plain text of this group.
    static constexpr const char *Open_Gold_Guide = "Mode_CurrencyGuide_Open_Gold_Guide",
                                *Open_Diamond_Guide = "Mode_CurrencyGuide_Open_Diamond_Guide",
                                *Gold_Not_Enough = "Mode_CurrencyGuide_Gold_Not_Enough",
                                *Open_Buy_Confirm = "Mode_CurrencyGuide_Open_Buy_Confirm",
                                *Close_CurrencyGuide = "Close_CurrencyGuide";
  };
  struct Mode_Player {
    // UpdateData is also a member of Mode_Role, Mode_Equip and Mode_BagItem. Each has its own
    // prefix in the text, so picking the wrong struct compiles but names another notification.
    static constexpr const char *UpdateData = "Mode_Player_UpdateData", *ChangeData = "Mode_Player_ChangeData";
  };
  struct Chapter_Reward {
    // With a single declarator the star can stand beside the type. When a second constant is
    // added, it needs its own star.
    static constexpr const char* Chapter_Reward_UpdateData = "Chapter_Reward_UpdateData";
  };
  struct VitResume {
    // Buying with an advertisement has its own notification: "BuyVitByAD_Success" is not a longer
    // form that "BuyVit_Success" would cover.
    static constexpr const char *BuyVit_Success = "BuyVit_Success", *BuyVitByAD_Success = "BuyVitByAD_Success";
  };
  struct SignIn {
    // Showing and closing the button are two notifications rather than one with a flag, and the
    // red point has a third.
    static constexpr const char *Got_Sign_Award = "Got_Sign_Award", *Close_SignIn_Button = "Close_SignIn_Button",
                                *Show_SignIn_Button = "Show_SignIn_Button",
                                *Update_SignIn_RedPoint = "Update_SignIn_RedPoint";
  };
  // No text here contains the struct's name. Those with a prefix use MainUI_, for example GetGold
  // is "MainUI_GetGold"; the first five and those from UpdateGiftActivityUI onwards are plain.
  struct LobbyUI {
    // Plain words such as "BattleType" and "StrengthHero" are already in use as whole names.
    // "StrengthHero" is also the start of "StrengthHeroGuideStep2" in Mode_Equip, which is a
    // different notification.
    static constexpr const char *CreateLobbyEntity = "CreateLobbyEntity", *BattleType = "BattleType",
                                *StrengthEquip = "StrengthEquip", *ExploreRelique = "ExploreRelique",
                                *StrengthHero = "StrengthHero", *CardRedCountUpdate = "MainUI_CardRedCountUpdate",
                                *UpdatePage = "MainUI_UpdatePage", *UpdateExp = "MainUI_UpdateExp",
                                *GetGold = "MainUI_GetGold", *GetDiamond = "MainUI_GetDiamond",
                                *GotoShop = "MainUI_GotoShop", *LayerUpdate = "MainUI_LayerUpdate",
                                *TimeBoxUpdate = "MainUI_TimeBoxUpdate",
                                *ShopRedCountUpdate = "MainUI_ShopRedCountUpdate",
                                *UpdateBtnStart = "MainUI_UpdateBtnStart",
                                *ShowLayerRedNode = "MainUI_ShowLayerRedNode",
                                *HideLayerRedNode = "MainUI_HideLayerRedNode",
                                *LimitTimeRedNode = "MainUI_LimitTimeRedNode",
                                *LimitTimeUpdate = "MainUI_LimitTimeUpdate",
                                *LimitTimeStartBtnUpdate = "MainUI_LimitTimeStartBtnUpdate",
                                *FreshToggleLockState = "MainUI_FreshToggleLockState",
                                *UpdateMultRewardUI = "MainUI_UpdateMultRewardUI",
                                *UpdateGiftActivityUI = "UpdateGiftActivityUI",
                                *ShowGiftActivityUI = "ShowGiftActivityUI",
                                *Game_Start_Reward_Rsp = "Game_Start_Reward_Rsp",
                                *Game_Start_Chapter_Rsp = "Game_Start_Chapter_Rsp", *Get_Body_Rsp = "Get_Body_Rsp",
                                *Update_FirstCharge_Btn = "Update_FirstCharge_Btn", *ChangeDownText = "ChangeDownText",
                                *SwitchLanguage = "SwitchLanguage", *UpdateMailRedPoint = "UpdateMailRedPoint";
  };
  struct Mode_ItemTip {
    // Close holds "Mode_ItemTip_CloseUI", so its text has UI at the end though the constant has
    // not. The other two follow the pattern of prefix plus name.
    static constexpr const char *ReOpenUI = "Mode_ItemTip_ReOpenUI", *Close = "Mode_ItemTip_CloseUI",
                                *AddCustomStr = "Mode_ItemTip_AddCustomStr";
  };
  // Every constant here equals its text. These are texts and not the EventId constants of the
  // event headers, which have a type of their own, so one can't be passed where the other is
  // expected.
  struct BattleUI {
    // Some texts begin with another complete one: BATTLE_GAMEOVER and BATTLE_GAMEOVER_RSP, or
    // BATTLE_START_SKILL with its _CD and _ANI forms. Compare whole texts, because a test of the
    // start alone would take "BATTLE_START_SKILL_CD" for "BATTLE_START_SKILL".
    static constexpr const char *BATTLE_GAMEOVER = "BATTLE_GAMEOVER", *BATTLE_LEVEL_UP = "BATTLE_LEVEL_UP",
                                *BATTLE_EXP_UP = "BATTLE_EXP_UP", *BATTLE_ROOM_TYPE = "BATTLE_ROOM_TYPE",
                                *BATTLE_CHOOSESKILL_TO_BATTLE_CLOSE = "BATTLE_CHOOSESKILL_TO_BATTLE_CLOSE",
                                *BATTLE_CHOOSESKILL_ACTION_END = "BATTLE_CHOOSESKILL_ACTION_END",
                                *BATTLE_CHOOSESKILL_SKILL_CHOOSE = "BATTLE_CHOOSESKILL_SKILL_CHOOSE",
                                *BATTLE_GET_GOLD = "BATTLE_GET_GOLD", *BATTLE_GET_MATERIALS = "BATTLE_GET_MATERIALS",
                                *BATTLE_UI_UPDATE_AWARD = "BATTLE_UI_UPDATE_AWARD",
                                *BATTLE_GAME_WAVE_START = "BATTLE_GAME_WAVE_START",
                                *BATTLE_UI_SYNTHESIS_CHANGE_STATE = "BATTLE_UI_SYNTHESIS_CHANGE_STATE",
                                *BATTLE_UI_SYNTHESIS_SUCCESS = "BATTLE_UI_SYNTHESIS_SUCCESS",
                                *BATTLE_GAME_REWARD_DUST_GET_ITEM = "BATTLE_GAME_REWARD_DUST_GET_ITEM",
                                *BATTLE_GUIDE_HERO_TIP_SHOW = "BATTLE_GUIDE_HERO_TIP_SHOW",
                                *BATTLE_LEVEL_UI_EFF_SHOW = "BATTLE_LEVEL_UI_EFF_SHOW",
                                *BATTLE_RED_SCREEN_EFF_SHOW = "BATTLE_RED_SCREEN_EFF_SHOW",
                                *EVENT_TASK_SHOW = "EVENT_TASK_SHOW", *EVENT_TASK_UPDATE = "EVENT_TASK_UPDATE",
                                *EVENT_TASK_SET_SHOW = "EVENT_TASK_SET_SHOW",
                                *BATTLE_VFX_BOSS_DEAD_UI = "BATTLE_VFX_BOSS_DEAD_UI",
                                *EVENT_BREAK_BESTGRADE = "EVENT_BREAK_BESTGRADE",
                                *BATTLE_VFX_FIREWORK = "BATTLE_VFX_FIREWORK",
                                *BATTLE_GAMEOVER_RSP = "BATTLE_GAMEOVER_RSP",
                                *BATTLE_CHANGE_SKILL_BTN_STATE = "BATTLE_CHANGE_SKILL_BTN_STATE",
                                *BATTLE_WEAPON_TYPE_SET = "BATTLE_WEAPON_TYPE_SET",
                                *BATTLE_WEAPON_TYPE_SET_COSTMP = "BATTLE_WEAPON_TYPE_SET_COSTMP",
                                *BATTLE_WEAPON_PART_TYPE_SET = "BATTLE_WEAPON_PART_TYPE_SET",
                                *BATTLE_ADD_ACTIVE_SKILL = "BATTLE_ADD_ACTIVE_SKILL",
                                *BATTLE_UI_BOSSHP_SHOW = "BATTLE_UI_BOSSHP_SHOW",
                                *BATTLE_UI_BOSSHP_CHANGE = "BATTLE_UI_BOSSHP_CHANGE",
                                *BATTLE_GAME_QUIT_BATTLE = "BATTLE_GAME_QUIT_BATTLE",
                                *BATTLE_START_SKILL_CD = "BATTLE_START_SKILL_CD",
                                *BATTLE_START_SKILL = "BATTLE_START_SKILL",
                                *BATTLE_START_SKILL_ANI = "BATTLE_START_SKILL_ANI",
                                *BATTLE_ROOM_STATE_CHANGE = "BATTLE_ROOM_STATE_CHANGE",
                                *BATTLEUI_HIDE_PAUSE = "BATTLEUI_HIDE_PAUSE",
                                *BATTLEUI_SHOW_PAUSE = "BATTLEUI_SHOW_PAUSE", *UpdateItemWear = "UpdateItemWear",
                                *TRANSFOR_WEAPON_STATE_UPDATE = "TRANSFOR_WEAPON_STATE_UPDATE";
  };
  struct Battle_GamePause {
    // The struct's name is part of the constant as well as of the text, so the full access path
    // names it twice.
    static constexpr const char* Battle_GamePause_SlectSkill = "Battle_GamePause_SlectSkill";
  };
  struct MainUIAdTurnTableUI {
    // OPEN_PANEL, START_DRAW and NEXT_ROUND are plain texts without a hint of their window.
    // NotifyUpdatePlayerData gets the prefix ADTT_, while NotifyUpdateBtnState stays as it is.
    // UPDATE_REDPOINT becomes "MAINUI_AD_TURNTABLE_UPDATE_REDPOINT".
    static constexpr const char *OPEN_PANEL = "OPEN_PANEL", *START_DRAW = "START_DRAW", *NEXT_ROUND = "NEXT_ROUND",
                                *NotifyUpdatePlayerData = "ADTT_NotifyUpdatePlayerData",
                                *NotifyUpdateBtnState = "NotifyUpdateBtnState",
                                *UPDATE_REDPOINT = "MAINUI_AD_TURNTABLE_UPDATE_REDPOINT";
  };
  struct FunctionUnLock {
    // REFRSH_FUNC holds "refreshFuncUnLockFistVo", which shares neither style nor case with its
    // neighbours; ADD_FUNC and REMOVE_FUNC equal their texts.
    static constexpr const char *ADD_FUNC = "ADD_FUNC", *REMOVE_FUNC = "REMOVE_FUNC",
                                *REFRSH_FUNC = "refreshFuncUnLockFistVo";
  };
  struct Mail {
    // Several constants begin with a small letter where the text has a capital: mail_List is
    // "Mail_List" and delMail is "DelMail", yet getMailAccessory keeps its small g in both.
    // RemoveCheckMail holds "RmoveCheckMail". ShowRedPoint gets the prefix Mail, which separates
    // it from the constant of the same name in Mode_Shopping.
    static constexpr const char *mail_List = "Mail_List", *getMailAccessory = "getMailAccessory",
                                *quick_GetMailAccessory = "Quick_GetMailAccessory", *batDelMail = "BatDelMail",
                                *delMail = "DelMail", *ShowRedPoint = "MailShowRedPoint", *ReadMail = "ReadMail",
                                *AddCheckMail = "AddCheckMail", *RemoveCheckMail = "RmoveCheckMail";
  };
  struct RealNameVerify {
    static constexpr const char *NotifyMsgAnti = "NotifyMsgAnti", *QueryRealNameAuth = "QueryRealNameAuth",
                                *AntiAuthentication = "AntiAuthentication";
  };
  struct Mode_GameOver {
    // Not the same notification as BATTLE_GAMEOVER or BATTLE_GAMEOVER_RSP in BattleUI, since the
    // text differs.
    static constexpr const char* SendGameOverEvent = "SendGameOverEvent";
  };
  struct Mode_IntensifyPower {
    // The texts equal the constants and have no group prefix. "SendIntensifyPower" and
    // "SendIntensify_Shade" differ in the underscore as well as in the last word.
    static constexpr const char *SendIntensifyPower = "SendIntensifyPower",
                                *SendIntensify_Shade = "SendIntensify_Shade",
                                *UpdateFloatingWindow = "UpdateFloatingWindow";
  };
  struct Mode_TeamUp {
    // QueryRoomsListSuc and QueryRoomSuc differ by little more than a plural but are separate
    // names; so are JoinRoomSuc and ReEnterRoomSuc.
    static constexpr const char *QueryRoomsListSuc = "QueryRoomsListSuc", *QueryRoomSuc = "QueryRoomSuc",
                                *CreateRoomSuc = "CreateRoomSuc", *JoinRoomSuc = "JoinRoomSuc",
                                *Notify_TeamMemChange = "Notify_TeamMemChange",
                                *Notify_RoomStatusChange = "Notify_RoomStatusChange",
                                *KickFromMyRoom = "KickFromMyRoom", *ReEnterRoomSuc = "ReEnterRoomSuc",
                                *Notify_InviteFriendPVP = "Notify_InviteFriendPVP";
  };
  struct Mode_Friend {
    // Each text equals its constant and begins with Friend_, which keeps general endings such as
    // Visit or SelectChat unique. Keep the spelling of a constant and its literal the same when
    // one is added, as the whole group does so.
    static constexpr const char *Friend_GetFriendList = "Friend_GetFriendList",
                                *Friend_GetApplyList = "Friend_GetApplyList", *Friend_RomeFriend = "Friend_RomeFriend",
                                *Friend_FindFriend = "Friend_FindFriend", *Friend_InviteInform = "Friend_InviteInform",
                                *Friend_InvitePanel = "Friend_InvitePanel", *Friend_HintPnale = "Friend_HintPnale",
                                *Friend_ClickedAddFriend = "Friend_ClickedAddFriend",
                                *Friend_CloseTask = "Friend_CloseTask", *Friend_Visit = "Friend_Visit",
                                *Friend_CurFriendInfo = "Friend_CurFriendInfo",
                                *Friend_CloseFriendInvite = "Friend_CloseFriendInvite",
                                *Friend_ShowFriendInvite = "Friend_ShowFriendInvite",
                                *Friend_JumpToChat = "Friend_JumpToChat",
                                *Friend_UpdateChatContent = "Friend_UpdateChatContent",
                                *Friend_SelectChat = "Friend_SelectChat",
                                *Friend_FriendMsgPush = "Friend_FriendMsgPush",
                                *Friend_FriendRedpoint = "Friend_FriendRedpoint";
  };
  struct Mode_Achievement {
    // Name and text agree throughout. ActivateAchie and ActivateCup are two notifications, as are
    // ShowChange and ShowItem.
    static constexpr const char *Achievement_ActivateAchie = "Achievement_ActivateAchie",
                                *Achievement_GetHonorAward = "Achievement_GetHonorAward",
                                *Achievement_DesPanel = "Achievement_DesPanel",
                                *Achievement_ShowChange = "Achievement_ShowChange",
                                *Achievement_ShowItem = "Achievement_ShowItem",
                                *Achievement_ActivateCup = "Achievement_ActivateCup";
  };
  struct Mode_BattleGuide {
    // The prefix Step_ is all that marks these texts as part of a guide; nothing in them names the
    // battle. The declaration order has no effect in the code, because each constant is
    // independent of the others.
    static constexpr const char *Step_ControlJoyStick = "Step_ControlJoyStick", *Step_Attack = "Step_Attack",
                                *Step_Skill = "Step_Skill", *Step_PickAxe = "Step_PickAxe",
                                *Step_Finish = "Step_Finish";
  };
  struct Mode_LoginGuide {
    // CloseLoading is the plain text "CloseLoading" here, whereas Mode_Loading::CloseLoading is
    // "Mode_Loading_CloseLoading". Swapping the struct still compiles but names the other
    // notification.
    static constexpr const char *ShowLoading = "ShowLoading", *VideoPlayFinish = "VideoPlayFinish",
                                *CloseLoading = "CloseLoading", *EnterGuide = "EnterGuide",
                                *NameIsVaild = "NameIsVaild", *GetRecommandName = "GetRecommandName";
  };
  struct Mode_Voice_Sdk {
    // Start and end of speaking are a pair of separate names, so code that must follow both has to
    // handle both texts.
    static constexpr const char *On_Voice_State_Chane = "On_Voice_State_Chane",
                                *On_SomeBody_Speak_Start = "On_SomeBody_Speak_Start",
                                *On_SomeBody_Speak_End = "On_SomeBody_Speak_End";
  };
  struct Mode_WorkShop {
    // WS_ stands in front of every constant and text, in place of the struct's name.
    static constexpr const char *WS_GetWorkshopInfo = "WS_GetWorkshopInfo",
                                *WS_ClickedFormaItem = "WS_ClickedFormaItem",
                                *WS_UpgradeWorkShop = "WS_UpgradeWorkShop", *WS_WorkshopMerger = "WS_WorkshopMerger",
                                *WS_WorkshopAniFinsh = "WS_WorkshopAniFinsh";
  };
  struct Mode_Loading {
    // Two distinct names for closing. "Mode_Loading_CloseLoading" is the beginning of
    // "Mode_Loading_CloseLoadingActually", so here too only a comparison of the full text
    // separates them.
    static constexpr const char *CloseLoading = "Mode_Loading_CloseLoading",
                                *CloseLoadingActually = "Mode_Loading_CloseLoadingActually";
  };
  struct Mode_DPS {
    // The usual pattern applied in full: struct name, underscore, constant name. That is why DPS
    // appears twice in the text.
    static constexpr const char* DPSUpdate = "Mode_DPS_DPSUpdate";
  };
};
using N = NotifyStrings;

// Notifications for all windows.
inline constexpr const char *PUB_NOTIFICATION = "PUB_NOTIFICATION", *PUB_LANGUAGE_UPDATE = "PUB_LANGUAGE_UPDATE";
