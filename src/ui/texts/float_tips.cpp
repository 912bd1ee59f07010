/*
 * Shows short tips, as a rule one after another. Show() displays a tip if none is visible and
 * otherwise queues it, while ShowImmediately() passes the queue. A tip counts its own time, plays
 * its vanishing clip and goes back to the pool at the event that ends the clip, and OnTipEnd()
 * then takes the next one from the queue. _curTip is the newest tip until it begins to vanish,
 * whereas visibleCount includes the vanishing ones.
 */
#include "ui/texts/float_tips.h"

#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "platform/engine/engine.h"
#include "ui/texts/language_manager.h"

// --- one tip

// A tip has two states: it is shown, and it vanishes. At the end of the second one, the clip sends "OnMiss".
static Ref<AnimationController> MakeController() {
  const auto vanish = Make<AnimationClip>();
  vanish->length = 0.3;
  vanish->events = {{vanish->length, "OnMiss"}};
  const auto controller = Make<AnimationController>();
  controller->states = {{.name = "TipsOne_N", .length = 0.3}, {.name = "TipsOne_Miss_N", .clip = "TipsOne_Miss_N"}};
  controller->clips["TipsOne_Miss_N"] = vanish;
  return controller;
}

void FloatTipsCtrl::Awake() { ani->SetController(MakeController()); }

void FloatTipsCtrl::Init(std::string value1, std::string value2, float newTime) {
  text1->text = std::move(value1);
  text2->text = std::move(value2);
  tipTime = newTime;
  // The object comes from a pool, so the time and flags of its previous use must be cleared.
  time = 0;
  bPlayMiss = ForceEndOnce = false;
  ani->Play("TipsOne_N");
}

void FloatTipsCtrl::Update() {
  time += Time::Delta();
  const bool isOver = time >= tipTime || ForceEndOnce;
  // The time stays above the limit in the following frames, so without bPlayMiss the clip would
  // start again in each of them.
  if (bPlayMiss || !isOver) return;
  bPlayMiss = true;
  ani->Play("TipsOne_Miss_N");
  FloatTipsManager::Instance()->OnTipMissing(*this);
}

void FloatTipsCtrl::OnMessage(std::string_view name, std::string_view) {
  // Destroy() clears bPlayMiss, so a late event can't put the same tip into the pool twice.
  if (name == "OnMiss" && bPlayMiss) Destroy();
}

void FloatTipsCtrl::Destroy() {
  bPlayMiss = false;
  FloatTipsManager::Instance()->OnTipEnd(*this);
}

// --- the queue of tips

FloatTipsManager* FloatTipsManager::Instance() {
  // The manager is added to this node when it is first needed. Without the node there is none, so
  // callers must check for null.
  Node* const top = Node::Find("PanelTop");
  if (!top) return nullptr;
  FloatTipsManager* const found = top->Get<FloatTipsManager>();
  return found ? found : &top->Add<FloatTipsManager>();
}

void FloatTipsManager::ShowTip(const TipsData& tip, float time) {
  // The first tip creates the pool. If the template can't be loaded, the tip is dropped and the
  // next one tries again.
  if (!pool) {
    Node* const model = ResourceMgr::LoadGameObj("Prefab/UI/Tips/tips_up");
    if (!model) return;
    pool = &GameObjectPool::Create(GetNode());
    pool->CreateCache<FloatTipsCtrl>(*model);
  }
  _curTip = pool->DeQueue<FloatTipsCtrl>();
  ++visibleCount;
  _curTip->GetNode().SetParent(&GetNode());
  _curTip->GetNode().SetSiblingIndex(std::size_t(-1));  // as the last child, in front of the others
  _curTip->Init(tip.value1, tip.value2, time);
}

void FloatTipsManager::Show(std::string value1, std::string value2) {
  FloatTipsManager* const tips = Instance();
  if (!tips) return;
  // Only the first text is compared, and only with the current tip. Once that begins to vanish,
  // the same text may come again.
  const bool isVisible = tips->_curTip && tips->_curTip->tipValue1() == value1;
  if (isVisible) return;
  Diagnostic::Trace("tip: {0}", value1);
  // Listeners hear of the tip now, even if it has to wait. This must come before value1 is moved
  // away.
  tips->onShow(value1);
  TipsData tip{std::move(value1), std::move(value2)};
  if (tips->visibleCount > 0)
    tips->mCacheList.push_back(std::move(tip));
  else
    tips->ShowTip(tip, defaultSeconds);
}

void FloatTipsManager::ShowSkill(int skillId) {
  const LanguageManager& texts = LanguageManager::Instance();
  Show(texts.GetSkillName(skillId), texts.GetSkillContent(skillId));
}

void FloatTipsManager::ShowImmediately(std::string value1, std::string value2, float time) {
  FloatTipsManager* const tips = Instance();
  if (!tips) return;
  tips->onShow(value1);
  // The old tip starts to vanish in its next Update(), so for a moment two are visible and
  // visibleCount is 2.
  if (tips->_curTip) tips->_curTip->ForceEndOnce = true;
  tips->ShowTip({std::move(value1), std::move(value2)}, time);
}

void FloatTipsManager::OnTipMissing(const FloatTipsCtrl& tip) {
  // After ShowImmediately(), a newer tip is already current when the old one vanishes, and it must
  // stay so.
  if (_curTip.Get() == &tip) _curTip = {};
}

void FloatTipsManager::OnTipEnd(FloatTipsCtrl& tip) {
  // A tip that Destroy() ends early never began to vanish, so _curTip may still point at it.
  OnTipMissing(tip);
  pool->EnQueue(tip);
  // The count goes down in any case. If another tip is still visible, the queue waits for that one
  // to end.
  if (--visibleCount > 0 || mCacheList.empty()) return;
  const TipsData next = std::move(mCacheList.front());
  mCacheList.pop_front();
  ShowTip(next, defaultSeconds);
}

void FloatTipsManager::Destroy() {
  FloatTipsManager* const tips = Instance();
  if (tips && tips->_curTip) tips->_curTip->Destroy();
}

void FloatTipsManager::Clear() {
  // The queue is emptied first, because Destroy() leads to OnTipEnd(), which would show the next
  // waiting tip.
  if (FloatTipsManager* const tips = Instance()) tips->mCacheList.clear();
  Destroy();
}
