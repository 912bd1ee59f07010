// Gives each entity of the battle its object in the scene, and shows what the battle asks for besides: effects, numbers
// that rise from those who are hit, and the camera's ways. Windows have their pictures from here. Main thread.
//
// An entity's template has the path of its kind and its folded config id ("Prefab/Monster/MonsterNode110001"); the
// views on it are bound to the entity. entity_templates.h lists which class shows whom.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "battle/forward.h"
#include "battle/world/shown_entities.h"
#include "platform/engine/assets.h"
#include "platform/engine/node.h"
#include "view/view_pools.h"

class CamFollowTarget;
class CamZoomTarget;
class ClipPlayer;
class Image;
struct PropData;
enum class EAttackType;
enum class ETypeEntity;

class MarlGameViewMgr : public Object {
 public:
  static MarlGameViewMgr& Get();
  void CallAwake();  // a scene has loaded
  void CallDestroy();

  // --- views, by the run-time id of their entity
  void BindView(Ref<BaseEntity> entity);
  void UnBindViewByID(int id);
  void BindEffView(Ref<EffectEntity> entity, const std::string& path, Vector3 scale, int callerID);
  void UnbindEffView(int id);
  BaseEntityView* ViewOf(int id) const;                         // null for none
  BaseEntityView* HostView() const { return ViewOf(mHostID); }  // of the own hero
  const ShownEntities& Entities();                              // as they are in this frame
  void RecallEffects();                                         // the next map: bullets and effects go back

  MapEffectCache& EffectCache();
  MapObjCache& ObjCache();
  Node* EffectPoolRoot() const { return mEffectPoolParent.Get(); }
  Node* ObjPoolRoot() const { return mObjPoolParent.Get(); }
  Node* UIRoot_Common();  // what follows things of the scene on the screen stands in it

  void PropEntityPick(const PropData& prop);  // for the bag

  void SendCreateLobbyEntity();  // what stands in the town's scene
  void CamDirectFocusTarget();
  void FinishZoom(float timeScale);

  // --- pictures (pictures.cpp)
  static Ref<Sprite> GetItemIcon(std::string_view name);
  static Ref<Sprite> GetWeaponIcon(std::string_view name) { return GetItemIcon(name); }
  static Ref<Sprite> GetCommonIcon(std::string_view name);
  static Ref<Sprite> GetSkillIconBg();
  static Ref<Sprite> GetSkillIcon(int icon);
  static Ref<Sprite> GetNpcRewardTaskIcon(std::string_view name);
  static Ref<Sprite> GetSignInSevenDayIcon(std::string_view name);
  static Ref<Sprite> GetSpriteBattleInUI(std::string_view name);
  static Ref<Sprite> GetBoxIcon(std::string_view name);
  static Ref<Sprite> GetAchievementIcon(std::string_view name);
  static Ref<Sprite> GetTrophyIcon(std::string_view name);
  static Ref<Sprite> GetGrayIsWhite(std::string_view name);
  static Ref<Sprite> GetCurrencyIcon(int coinType);
  static Ref<Sprite> GetTaskStateBg(int state);
  static void SetQualityFrame(Image* image, int qualityLevel);
  static void SetQualityBg(Image* image, int qualityLevel);
  static std::string ItemNameFormat(std::string_view name, int quality);  // in the quality's color

  bool Test_DisAble_Eff = false;  // no effects at all

 private:
  struct Kind {  // of entity
    const char* prefix = "";
    Weak<Node> MarlGameViewMgr::*root = nullptr;
    ViewPool* pool = nullptr;
  };
  Kind KindOf(ETypeEntity type);
  struct Shown {
    Weak<Node> node;
    Weak<Lent> lent;  // when it is a pool's
    bool IsPooled() const { return lent.Present(); }
    bool IsOver() const { return IsPooled() ? !lent : !node; }
  };
  void Bind(const Ref<BaseEntity>& entity, Shown shown, std::map<int, Shown>& table);
  void PlaceEffect(const EffectEntity& entity, Node& effect, const std::string& path, Vector3 scale, int callerID);
  void OnUpdate(float frameTime);

  Weak<Node> mEntRoot, mObjPoolParent, mEffectPoolParent, mMapEffRoot, mMapRoot, mFoodRoot, mUIRoot, mMonsterRoot,
      mBulletRoot, mNeutralTrapRoot, mMechanismRoot, _UIRoot_Common;
  std::map<int, Shown> ViewDic, mEffViewDic;
  int mHostID = -1;  // of the own hero
  int scene = 0;     // what was asked for in an earlier one comes too late
  Ref<MapEffectCache> _EffectCache;
  Ref<MapObjCache> _ObjCache;
  Ref<ShownEntities> entities;
  int entitiesFrame = -1;
};
