// The part of MarlGameViewMgr that loads the pictures of windows and bars.
#include "battle/weapon/weapon_parts.h"
#include "core/framework/resource_mgr.h"
#include "platform/engine/widgets.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "resources/resource_manager.h"
#include "view/marl_game_view_mgr.h"

using Name = std::string_view;
using Manager = MarlGameViewMgr;

// Bundled pictures can be replaced by an update of the resources. Built-in pictures come with the application.
static Ref<Sprite> Bundled(const char* folder, Name name) {
  // The name is appended to the folder as it is, so the folder has to end with a slash.
  return ResourceManager::Load<Sprite>(folder + std::string(name));
}
static Ref<Sprite> BuiltIn(const char* folder, Name name) {
  // The same joining as in Bundled(), but through the other loader. A picture is found only by the
  // loader that knows its place, so a getter below can't be switched from one to the other without
  // moving its files.
  return ResourceMgr::LoadRes<Sprite>(folder + std::string(name));
}

Ref<Sprite> Manager::GetItemIcon(Name name) { return Bundled("Images/ItemIcon/", name); }
Ref<Sprite> Manager::GetCommonIcon(Name name) { return Bundled("Images/Common/", name); }
Ref<Sprite> Manager::GetSkillIconBg() { return GetCommonIcon("skill_bg_L"); }
Ref<Sprite> Manager::GetNpcRewardTaskIcon(Name name) { return Bundled("Images/NpcRewardTask/", name); }
Ref<Sprite> Manager::GetSignInSevenDayIcon(Name name) { return Bundled("Images/SignInSevenDay/", name); }
Ref<Sprite> Manager::GetSpriteBattleInUI(Name name) { return Bundled("Images/BattleInUI/", name); }
// The number itself is the name of the picture: 12 gives "Images/SkillIcon/12".
Ref<Sprite> Manager::GetSkillIcon(int icon) { return BuiltIn("Images/SkillIcon/", std::to_string(icon)); }
Ref<Sprite> Manager::GetBoxIcon(Name name) { return BuiltIn("Images/BoxIcon/", name); }
Ref<Sprite> Manager::GetAchievementIcon(Name name) { return BuiltIn("Images/Achievement/Icon/", name); }
Ref<Sprite> Manager::GetTrophyIcon(Name name) { return BuiltIn("Images/Trophy/Icon/", name); }
Ref<Sprite> Manager::GetGrayIsWhite(Name name) { return BuiltIn("Images/Achievement/HinIcon/", name); }

// Types without a case get the picture of the plain coin, so a new currency needs its own case
// here to look different.
Ref<Sprite> Manager::GetCurrencyIcon(int coinType) {
  constexpr int lumoCoin = 2, lumoBeans = 10, adTicket = 12;  // as in CoinType, which belongs to the lobby
  switch (coinType) {
    case lumoCoin: return GetItemIcon("icon_gem");
    case lumoBeans: return GetItemIcon("lumobean_big");
    case adTicket: return GetItemIcon("icon_coupon");
    default: return GetItemIcon("icon_coin");
  }
}

// Red stands for the two unfinished states. Every other value, also an unknown one, gives the
// green tag.
Ref<Sprite> Manager::GetTaskStateBg(int state) {
  const bool isUnfinished = state == E_TASK_STATE_INITIALIZE || state == E_TASK_STATE_PROGRESS;
  return BuiltIn("Images/Npc/", isUnfinished ? "tag_red" : "tag_green");
}

// --- qualities

namespace {

// The one place where the look of a quality is kept, so the frame, the background and the color of
// the name stay in step. The pointers refer to string literals and stay valid in copies.
struct QualityLook {
  const char *frame, *background;  // names of pictures
  const char* color;               // of the item's name
};
// Numbers outside the listed qualities, such as -1, fall to the default look. Red has the pictures
// of Yellow but the color of the default.
QualityLook LookOf(int quality) {
  using enum ItemQuality;
  switch (ItemQuality(quality)) {
    case Green: return {"bg_icon_02", "store_panel_detail_02", "#15CD67"};
    case Blue: return {"bg_icon_03", "store_panel_detail_03", "#3F9DED"};
    case Purple: return {"bg_icon_04", "store_panel_detail_04", "#B59DED"};
    case Yellow: return {"bg_icon_05", "store_panel_detail_05", "#DDA214"};
    case Red: return {"bg_icon_05", "store_panel_detail_05", "#F2F2F2"};
    default: return {"bg_icon_01", "store_panel_detail_01", "#F2F2F2"};
  }
}

}  // namespace

// A null image is ignored, so callers may pass a widget that their window lacks.
void Manager::SetQualityFrame(Image* image, int qualityLevel) {
  if (image) image->sprite = BuiltIn("Images/Warehouse/", LookOf(qualityLevel).frame);
}
void Manager::SetQualityBg(Image* image, int qualityLevel) {
  if (image) image->sprite = BuiltIn("Images/Warehouse/", LookOf(qualityLevel).background);
}
// The color is written into the text itself as a tag, so the name needs a text widget that reads
// such tags. Green, for example, puts #15CD67 in front of the name.
std::string Manager::ItemNameFormat(Name name, int quality) {
  return Format("<color={0}>{1}</color>", LookOf(quality).color, name);
}
