/*
 * Connects the template paths of texts, bars and labels with the components that run them.
 */
#include "view/entity_templates.h"
#include "view/hud/event_name.h"
#include "view/hud/hero_hp_slider.h"
#include "view/hud/hp_change_text.h"
#include "view/hud/text_tips.h"

void RegisterHudTemplates() {
  Assets::AddTemplate<TextTips>("Prefab/UI/TextTips");
  Assets::AddTemplate<TaskFinishTextTips>("Prefab/UI/TaskFinishTextTips");
  // HeroHpSlider and FitBackground() require a Rectangle on child nodes, so RegisterWidget() must
  // give the root one before the component makes its children.
  RegisterWidget<HpSlider>("Prefab/UI/HpSlider");
  RegisterWidget<HeroHpSlider>("Prefab/UI/HeroHpSlider");
  RegisterWidget<HeroReviveSlider>("Prefab/UI/HeroReviveSlider");
  RegisterWidget<HpChangeText>("Prefab/UI/HpChangeText");
  RegisterWidget<ObjectNameLabel>("Prefab/Map/Goods/Event_Name");
  RegisterWidget<ObjectTipsLabel>("Prefab/Map/Goods/Event_Tips");
  RegisterWidget<OfferPictureLabel>("Prefab/Map/Goods/Event_Rwd_Preview");
}
