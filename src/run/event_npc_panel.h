// The bargains of the demon in a run, and what an animal of the town asks: texts to choose from, and what each brings.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/engine/children.h"
#include "platform/fixed.h"
#include "ui/framework/panel.h"
#include "ui/widgets/button_vok.h"

struct TAnimalTask;

// What a choice brings, as the game's data have it: "12|HPMax + 10". One that can't be read fails.
class EventEffectData {
 public:
  explicit EventEffectData(std::string_view effect);
  void Apply(TSVector pos) const;  // things fall there

 private:
  int mType = 0;  // E_SERVER_ITEM_TYPE
  std::vector<std::string> mArg;
};

class UISliderEffectEvent_Panel : public Component {  // one choice: its button turns pages, and the last one acts
 public:
  void SetData(std::vector<std::string> pages, std::function<void()> choose);

 private:
  void OnSelfClick();
  Child<CButtonVok> mBtn{this, ""};
  Child<Text> mTxt{this, "Text"};
  std::vector<std::string> mDatas;
  std::function<void()> choose;
  std::size_t mCurDataIdx = 0;
};

class GameEventNpc_Panel : public CPanelBase {
 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnClose() override { mEffItem.Clear(); }
  void InitDemon();
  void InitAnimal();
  void InitAnimal(const TAnimalTask& task);
  static void Close();

  Child<Text> _TxtTit2{this, "_TxtTit2"};
  Child<Image> _ImgCent{this, "_ImgCent"};
  Ref<Sprite> demonPicture;                  // of the window's template; each animal has a picture of its own
  Child<Node> ImgCorner{this, "ImgCorner"};  // of the frame: it moves down as choices are added
  Child<Node> _TransCont{this, "_TransCont"};
  Rows<UISliderEffectEvent_Panel> mEffItem{this, "_TransCont/mEffItem"};
  Child<CButtonVok> _BtnClose{this, "_BtnClose", "关闭"};
};
