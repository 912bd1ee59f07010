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

// --- task

void NpcHintView::SetNpcID(int npcID) {
  const auto row = CDTMgr::Instance().DT_NPC.GetItemByID(npcID);
  // "0|2000|0": x, y and z in thousandths
  const auto offset = row ? CellNumbers(row->sHintOffset, '|') : std::vector<int>();
  if (offset.size() < 3) return;
  UpOffset = {float(offset[0]) / 1000, float(offset[1]) / 1000, float(offset[2]) / 1000};
}

void NpcHintView::SetHintState(int state) {
  if (state < 1 || std::size_t(state) > ViewArr.size()) return;
  for (std::size_t i = 0; i < ViewArr.size(); ++i) ViewArr[i].SetActive(i + 1 == std::size_t(state));
}

void NpcHintView::LateUpdate() {
  if (!Target) return;
  const Transform body = Target->WorldTransform();
  const Vector3 place = body.position + body.rotation * UpOffset;
  const Camera* const camera = Camera::Find("MainCamera");
  const Vector3 way = camera ? camera->GetNode().WorldTransform().position - place : Vector3();
  GetNode().SetWorldTransform({place, Quaternion::Facing({way.x, 0, way.z}), GetNode().WorldTransform().scale});
}

void NPCHPSlider::SetHintImage(const std::string& path, bool gray) {
  const auto sprite = ResourceManager::Load<Sprite>(path);
  if (!sprite) return;
  HintImg->sprite = sprite;
  HintImg->SetNativeSize();
  SetImageGray(*HintImg, gray, defaultMat);
}

Vector3 NPCHPSlider::GetUpOffset() const {  // a little behind the person
  return HpSlider::GetUpOffset() + Target->WorldTransform().rotation * Vector3{0, 0, -0.4f};
}

// --- name

void CRoomObjNpcView::Init(const std::string& name, BaseEntityView& view) {
  CRoomObjEventName::Init(name, view);
  FitBackground(*Image_BG, Text_Name->PreferredWidth(), 20);
  SetData(view.BaseEntSelf ? view.BaseEntSelf->IDType : 0);  // LMEvent_NPCInfoChange brings level and favour
}

// --- speech

void CRoomNpcEventTips::Say(const std::string& line, BaseEntityView& view) {
  constexpr int oneLine = 12;  // characters that fit into the bubble
  constexpr float margins = 30, longest = 280;
  Init(line, view, noPrice);
  isScrolling = CommonFunction::GetStringLen(line) > oneLine;
  const float width = Text_Name->PreferredWidth();
  Rectangle& ground = Image_BG->GetNode().Require<Rectangle>();
  ground.SetSize({isScrolling ? longest : width + margins, ground.Size().y});
  // A long line begins at the left end of the bubble, and LateUpdate() moves it on.
  Text_Name->GetNode().local.position.x =
      isScrolling ? width / 2 - float(Text_Name->fontSize * oneLine) / 2 + margins : 0;
}

void CRoomNpcEventTips::LateUpdate() {
  constexpr float speed = 50;  // units of the screen per second
  CRoomObjEventTips::LateUpdate();
  if (isScrolling) Text_Name->GetNode().local.position.x -= speed * float(Time::Delta());
}
