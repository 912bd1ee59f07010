// Makes a scene object for each entity of the battle, and binds the object's views to the entity. It also shows
// effects, rising numbers and texts, moves the camera, and loads the pictures of windows. Main thread.
//
// The path of an entity's template consists of a prefix for its kind, and its class id (WorldMgr::GetTypeID), such as
// "Prefab/Monster/MonsterNode110001". entity_templates.h lists which view class belongs to which path.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>

#include "battle/forward.h"
#include "battle/world/view_states.h"
#include "core/framework/game_object_pool.h"
#include "platform/engine/assets.h"
#include "platform/engine/node.h"
#include "view/hud/text_pool.h"
#include "view/view_pools.h"

class CamFollowTarget;
class CamZoomTarget;
class FloorTileView;
class Image;
class SkillBtns;
struct LMEvent_EntityPlayEff;
struct PropData;
enum class BodyShaderType;
enum class CameraShakeType;
enum class EAttackType;
enum class ETypeEntity;
enum class SkillBtnState;

struct EffectOptions {
  Quaternion rotation;
  float scale = 0;       // 0: as large as its template
  float beamLength = 0;  // of the effect "CreateHeroBullet_8001". Others ignore it
};

class MarlGameViewMgr : public Object {
 public:
  static MarlGameViewMgr& Get();
  void CallAwake(bool team = false);  // after a scene was loaded
  bool IsTeam = false;                // the scene is the battle of a team
  void CallDestroy();                 // before the scene ends

  // --- views, by the run-time id of their entity
  void BindView(Ref<BaseEntity> entity);
  void UnBindViewByID(int id);
  void BindEffView(Ref<EffectEntity> entity, const std::string& path, Vector3 scale, int callerID);
  void UnbindEffView(int id);
  BaseEntityView* FindView(int id) const;                  // null: there is none
  BaseEntityView* FindViewByConfigID(int configID) const;  // of any entity with this config id; null: there is none
  BaseEntityView* OwnHeroView() const { return FindView(ownHeroID); }  // null: there is none
  const ViewStateTable& Entities();  // all moving entities. Stays the same during a rendered frame
  void ReturnEffectsToPool();        // returns bullets and effects to their pool, before the next map

  int ThemeID = 1;                                 // of the map; decides about the pictures of walls and floor
  void CreateFloorTile(int id, Vector3 position);  // the floor has no entities
  void RemoveFloorTiles();

  MapEffectCache& EffectCache();
  MapObjCache& ObjCache();
  Node* EffectPoolRoot() const { return mEffectPoolParent.Get(); }
  Node* ObjPoolRoot() const { return mObjPoolParent.Get(); }
  Node* UIRoot_Common();  // the parent of bars, labels and texts above entities

  // --- effects that end by themselves (battle_show.cpp)
  void EffPlay(int fxId, Vector3 pos, Quaternion rota, float scale);  // scale 0: as large as its template
  void EffPlayByPath(const std::string& path, Vector3 pos, EffectOptions options = {});
  void EntityPlayEff(const LMEvent_EntityPlayEff& request);  // on the body of an entity

  // --- changes of what is shown already (battle_show.cpp)
  void StartEffectShine(int id, float interval);  // lets an area effect pulse; see RenderShine::SetInterval()
  void EndEffectShine(int id);
  void BodyChangeShader(BodyShaderType shaderType, int entityID);  // only BodyShaderType::Dissolve has an effect
  void Earlywarning(const BaseEntityView& warning, bool opens);    // opens or closes a warning on the floor

  // --- numbers and texts above entities. They are queued, and appear one after the other
  void ShowObjTextTips(Node& target, int num, Color color, std::string sPrev, EAttackType atkType);  // "HP-5"
  void ShowHpFloatText(Node& target, int changeNum, EAttackType atkType);
  void ShowExpFloatText(Node& target, int changeNum);
  void ShowMpFloatText(Node& target, int changeNum);
  void ShowGoldFloatText(Node& target, int changeNum);
  void ShowTextTips(Node& target, std::string text);
  void ShowTaskFinishTextTips(std::string text);
  Weak<TextPool> BattlePanel;  // of used texts, in the battle's window. Null: used texts are destroyed
  template <class T>
  T* Dequeue() {
    return BattlePanel ? BattlePanel->Dequeue<T>() : nullptr;
  }
  template <class T>
  void Enqueue(T& text) {  // after the text has disappeared
    if (BattlePanel)
      BattlePanel->Enqueue(text);
    else
      text.GetNode().Destroy();
  }
  template <class T>
  static T& CloneToParent(const Node& original, Node& parent) {
    Node& copy = original.Clone(&parent);
    copy.local = {};
    copy.SetActive(true);
    return copy.Require<T>();
  }

  // --- the player's buttons
  Weak<SkillBtns> SkillButtons;      // in the window of the battle or of the town
  SkillBtnState InteractionState{};  // what the hero's context button (Interaction) does now

  // --- the camera. See CamFollowTarget and CamZoomTarget
  void SetCamFollowTarget(BaseEntityView* view);
  void CamDirectFocusTarget();     // moves the camera to its target at once
  void SetSpeedFac(float factor);  // below 1: the camera moves more slowly to its new target
  void BeginZoom(float zoomVal, float zoomDuration, float timeScale, std::function<void()> onZoomFinishAct);
  void FinishZoom(float timeScale);
  void PlayCameraShake(CameraShakeType type);

  void CreateBattlePanel();  // opens the windows of a battle. In other scenes it does nothing

  // --- pictures (pictures.cpp)
  static Ref<Sprite> GetItemIcon(std::string_view name);
  static Ref<Sprite> GetWeaponIcon(std::string_view name) { return GetItemIcon(name); }
  static Ref<Sprite> GetCommonIcon(std::string_view name);
  static Ref<Sprite> GetSkillIconBg();
  static Ref<Sprite> GetSkillIcon(int icon);
  static Ref<Sprite> GetNpcRewardTaskIcon(std::string_view name);
  static Ref<Sprite> GetSignInSevenDayIcon(std::string_view name);
  static Ref<Sprite> GetSpriteBattleInUI(std::string_view name);
  static Ref<Sprite> GetAchievementIcon(std::string_view name);
  static Ref<Sprite> GetTrophyIcon(std::string_view name);
  static Ref<Sprite> GetGrayIsWhite(std::string_view name);  // a background in the window of achievements
  static Ref<Sprite> GetCurrencyIcon(int coinType);          // a CoinType; others: gold coins
  static Ref<Sprite> GetTaskStateBg(int state);  // an E_TASK_STATE: red until the task is finished, then green
  static void SetQualityFrame(Image* image, int qualityLevel);
  static void SetQualityBg(Image* image, int qualityLevel);
  static std::string ItemNameFormat(std::string_view name, int quality);  // with a tag for the quality's color

  bool Test_DisAble_Eff = false;  // for tests: shows no effects

  // --- nothing here calls these
  static Ref<Sprite> GetBoxIcon(std::string_view name);

 private:
  struct Kind {                                   // how to show one ETypeEntity
    const char* prefix = "";                      // of the template's path
    Weak<Node> MarlGameViewMgr::*root = nullptr;  // the member with the parent of its scene objects
    ViewPool* pool = nullptr;                     // null: its scene objects are not used again
  };
  Kind KindOf(ETypeEntity type);
  struct SceneObject {  // the scene object of an entity
    Weak<Node> node;
    Weak<PoolLease> lease;                                           // only set if the object is from a pool
    bool IsPooled() const { return lease.WasSet(); }                 // stays true when the pool has the object back
    bool IsReleased() const { return IsPooled() ? !lease : !node; }  // destroyed, or back in its pool
  };
  // Adds the object to the table, and binds its views to the entity.
  void Bind(const Ref<BaseEntity>& entity, SceneObject object, std::map<int, SceneObject>& table);
  void PlaceEffect(const EffectEntity& entity, Node& effect, const std::string& path, Vector3 scale, int callerID);
  void OnUpdate(float);
  void ShowNextText();
  template <class T>
  T* MakeText(const std::string& path);

  Weak<Node> mEntRoot, mObjPoolParent, mEffectPoolParent, mMapEffRoot, mMapRoot, mFoodRoot, mUIRoot, mMonsterRoot,
      mBulletRoot, mNeutralTrapRoot, mMechanismRoot, _UIRoot_Common;
  std::map<int, SceneObject> ViewDic;      // by the id of the entity
  std::map<int, SceneObject> mEffViewDic;  // the same for area effects
  std::set<int> loadingEffects;            // the ids of area effects whose templates are being loaded
  std::vector<Weak<FloorTileView>> FloorTiles;
  int ownHeroID = -1;  // the own hero; -1: there was none yet
  Weak<CamFollowTarget> CamFollow;
  Weak<CamZoomTarget> CamZoom;
  std::deque<std::function<bool()>> mFuncList;  // queued texts. Each call shows one; false: its entity is gone
  double mLastTipTime = 0;                      // s, when the last text appeared
  int sceneCount = 0;  // counts scenes, to ignore templates that were requested in the last one
  Ref<MapEffectCache> _EffectCache;
  Ref<MapObjCache> _ObjCache;
  Ref<ViewStateTable> entities;  // see Entities()
  int entitiesFrame = -1;        // the rendered frame in which `entities` was read; -1: read it again at the next use
};
