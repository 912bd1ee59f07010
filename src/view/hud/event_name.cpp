/*
 * Fills the labels above entities and stores the view in objShow, by which
 * ObjectLabel::LateUpdate() places them in each frame.
 */
#include "view/hud/event_name.h"

#include "shell/app/scene_state.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

void ObjectNameLabel::Init(const std::string& name, BaseEntityView& view) {
  objShow = &view;
  Text_Name->text = name;
  FitBackground(*Image_BG, Text_Name->PreferredWidth());
}

void ObjectTipsLabel::Init(const std::string& text, BaseEntityView& view, int price) {
  objShow = &view;
  Text_Name->text = text;
  float width = Text_Name->PreferredWidth();
  // A price of 0 is shown too; a negative one, such as noPrice, hides number and coin.
  const bool hasPrice = price >= 0;
  if (hasPrice) {
    constexpr float coinWidth = 40;  // is also left free in a battle, where the coin is hidden
    Text_GoldNum->text = std::to_string(price);
    // A text of 100 and a number of 30 need 100 + 40 + 30 = 170.
    width += coinWidth + Text_GoldNum->PreferredWidth();
  }
  Text_GoldNum->GetNode().SetActive(hasPrice);
  Image_Gold->SetActive(hasPrice && !CGameBootState::IsBattleState());
  FitBackground(*Image_BG, width);
  GetNode().RequestLayout();
}

void OfferPictureLabel::Init(std::string_view icon, BaseEntityView& view) {
  objShow = &view;
  Image_Icon->sprite = MarlGameViewMgr::GetItemIcon(icon);
}
