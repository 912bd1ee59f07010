/*
 * Places and fills what floats over a person. The task mark works out its place anew in
 * LateUpdate(), from the person's position, rotation and UpOffset. The name label and the speech
 * bubble first let their base class set the text, and then fit the background to the measured
 * width. A line that is too long for the bubble scrolls until the caller hides it.
 */
#include "lobby/town/people_labels.h"

#include "battle/world/base_entity.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "platform/engine/camera.h"
#include "platform/engine/engine.h"
#include "resources/resource_manager.h"
#include "shell/app/common_function.h"
#include "ui/widgets/ui_helpers.h"
#include "view/base_entity_view.h"

// --- the mark of a task

void NpcHintView::SetNpcID(int npcID) {
  const auto row = CDTMgr::Instance().DT_NPC.GetItemByID(npcID);
  const auto offset =
      row ? CellNumbers(row->sHintOffset, '|') : std::vector<int>();  // "0|2000|0": x|y|z in thousandths
  // A missing row or a short cell keeps the old offset. With "0|2000|0", the mark is 2 units above
  // the person.
  if (offset.size() < 3) return;
  UpOffset = {float(offset[0]) / 1000, float(offset[1]) / 1000, float(offset[2]) / 1000};
}

void NpcHintView::SetHintState(int state) {
  if (state < 1 || std::size_t(state) > ViewArr.size()) return;
  const auto stateIndex = std::size_t(state) - 1;  // without None
  // State 1 shows the picture with index 0, and state 3 the one with index 2.
  for (std::size_t i = 0; i < ViewArr.size(); ++i) ViewArr[i].SetActive(i == stateIndex);
}

void NpcHintView::LateUpdate() {
  if (!Target) return;
  const Transform person = Target->WorldTransform();
  const Vector3 position = person.position + person.rotation * UpOffset;
  const Camera* const camera = Camera::Find("MainCamera");
  const Vector3 toCamera = camera ? camera->GetNode().WorldTransform().position - position : Vector3();
  // The height difference is left out, so the mark turns only sideways and stays upright under a
  // high camera.
  const auto rotation = Quaternion::Facing({toCamera.x, 0, toCamera.z});
  GetNode().SetWorldTransform({position, rotation, GetNode().WorldTransform().scale});
}

void NPCHPSlider::SetHintImage(const std::string& path, bool isGray) {
  const auto sprite = ResourceManager::Load<Sprite>(path);
  if (!sprite) return;
  HintImg->sprite = sprite;
  HintImg->SetNativeSize();
  SetImageGray(*HintImg, isGray, defaultMat);
}

Vector3 NPCHPSlider::GetUpOffset() const {
  constexpr Vector3 behindPerson{0, 0, -0.4f};
  return HpSlider::GetUpOffset() + Target->WorldTransform().rotation * behindPerson;
}

// --- name

void PersonNameLabel::Init(const std::string& name, BaseEntityView& view) {
  constexpr float margins = 20;
  ObjectNameLabel::Init(name, view);
  FitBackground(*Image_BG, Text_Name->PreferredWidth(), margins);
  SetData(view.BaseEntSelf ? view.BaseEntSelf->IDType : 0);  // LMEvent_NPCInfoChange brings level and favour
}

// --- speech

void SpeechBubble::Say(const std::string& line, BaseEntityView& view) {
  constexpr float margins = 30, maxWidth = 280;
  Init(line, view, noPrice);
  isScrolling = CommonFunction::GetStringLen(line) > maxCharacters;
  // Measured after Init() has set the text. 12 characters still fit; with 13, the background takes
  // the fixed 280 instead of the text's width plus 30.
  const float textWidth = Text_Name->PreferredWidth();
  Rectangle& background = Image_BG->GetNode().Require<Rectangle>();
  background.SetSize({isScrolling ? maxWidth : textWidth + margins, background.Size().y});
  // A long line begins at the left end of the bubble, and LateUpdate() moves it to the left.
  Text_Name->GetNode().local.position.x =
      isScrolling ? textWidth / 2 - float(Text_Name->fontSize * maxCharacters) / 2 + margins : 0;
}

void SpeechBubble::LateUpdate() {
  constexpr float speed = 50;  // units of the screen per second
  ObjectTipsLabel::LateUpdate();
  // Multiplied by the frame's time, so the speed doesn't depend on the frame rate.
  if (isScrolling) Text_Name->GetNode().local.position.x -= speed * float(Time::Delta());
}
