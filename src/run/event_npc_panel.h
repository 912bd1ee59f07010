// A window with choices: the bargains of a merchant in a run, whom the code also calls the demon, or the answers to an
// animal of the town. GameEventNpc_Module tells which of both it shows.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/engine/children.h"
#include "platform/fixed.h"
#include "ui/framework/panel.h"
#include "ui/widgets/button_vok.h"

struct TAnimalTask;

// The effect of a bargain. The text comes from the tables: its type and its arguments, such as "12|HPMax + 10". The
// constructor throws if it can't read the text.
class EventEffectData {
 public:
  explicit EventEffectData(std::string_view effect);
  void Apply(TSVector pos) const;  // pos: the place for items that the player gets
  bool IsUseless() const;          // a skill that the own hero has already

 private:
  int mType = 0;  // an E_SERVER_ITEM_TYPE
  std::vector<std::string> mArg;
};

// One choice. Each press of its button shows the next page of its text, and a press on the last page chooses.
class UISliderEffectEvent_Panel : public Component {
 public:
  void SetData(std::vector<std::string> pages, std::function<void()> onChosen);

 private:
  void OnSelfClick();
  Child<CButtonVok> mBtn{this};
  Child<Text> mTxt{this, "Text"};
  std::vector<std::string> mDatas;  // the pages
  std::function<void()> onChosen;   // null: it was called already
  std::size_t mCurDataIdx = 0;      // the page that is shown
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
  ChildList<UISliderEffectEvent_Panel> mEffItem{this, "_TransCont/mEffItem"};
  Child<CButtonVok> _BtnClose{this, "_BtnClose", "关闭"};  // "close"
};
