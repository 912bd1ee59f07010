// Gives each entity of the battle its object in the scene, and shows what the battle asks for besides: effects, numbers
// that rise from those who are hit, and the camera's ways. Windows have their pictures from here. Main thread.
//
// An entity's template has the path of its kind and its folded config id ("Prefab/Monster/MonsterNode110001"); the
// views on it are bound to the entity. entity_templates.h lists which class shows whom.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>

#include "battle/forward.h"
#include "battle/world/shown_entities.h"
#include "core/framework/game_object_pool.h"
#include "platform/engine/assets.h"
#include "platform/engine/node.h"
#include "view/hud/text_pool.h"
#include "view/view_pools.h"

class CamFollowTarget;
class CamZoomTarget;
class CRoomObjGoodView10100;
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
  float beamLength = 0;  // m; "CreateHeroBullet_8001" alone has a beam
};

class MarlGameViewMgr : public Object {
 public:
  static MarlGameViewMgr& Get();
  void CallAwake(bool team = false);  // a scene has loaded, in which a team fights or not
  bool IsTeam = false;
  void CallDestroy();

  // --- views, by the run-time id of their entity
  void BindView(Ref<BaseEntity> entity);
  void UnBindViewByID(int id);
  void BindEffView(Ref<EffectEntity> entity, const std::string& path, Vector3 scale, int callerID);
  void UnbindEffView(int id);
  BaseEntityView* ViewOf(int id) const;                         // null for none
  BaseEntityView* ViewOfConfig(int configID) const;             // of one with that config id, likewise
  BaseEntityView* HostView() const { return ViewOf(mHostID); }  // of the own hero
  const ShownEntities& Entities();                              // as they are in this frame
  void RecallEffects();                                         // the next map: bullets and effects go back

  int ThemeID = 1;                                 // of the map, by which its objects are dressed
  void CreateFloorTile(int id, Vector3 position);  // the floor is only seen: it has no entities
  void RemoveFloorTiles();

  MapEffectCache& EffectCache();
  MapObjCache& ObjCache();
  Node* EffectPoolRoot() const { return mEffectPoolParent.Get(); }
  Node* ObjPoolRoot() const { return mObjPoolParent.Get(); }
  Node* UIRoot_Common();  // what follows things of the scene on the screen stands in it

  // --- effects that end by themselves (battle_show.cpp). A scale of 0 leaves them as large as they are
  void EffPlay(int fxId, Vector3 pos, Quaternion rota, float scale);
  void EffPlayByPath(const std::string& path, Vector3 pos, EffectOptions options = {});
  void EntityPlayEff(const LMEvent_EntityPlayEff& how);  // on somebody's body
  void StartEffectShine(int id, float interval);
  void EndEffectShine(int id);
  void BodyChangeShader(BodyShaderType shaderType, int entityID);
  void Earlywarning(const BaseEntityView& warning, bool isTrue);

  // --- numbers and texts above somebody; they wait for their turn
  void ShowObjTextTips(Node& target, int num, Color color, std::string sPrev, EAttackType atkType);
  void ShowHpFloatText(Node& target, int changeNum, EAttackType atkType);
  void ShowExpFloatText(Node& target, int changeNum);
  void ShowMpFloatText(Node& target, int changeNum);
  void ShowGoldFloatText(Node& target, int changeNum);
  void ShowTextTips(Node& target, std::string text);
  void ShowTaskFinishTextTips(std::string text);
  Weak<SkillBtns> SkillButtons;  // of the window that is open in battle or town: the player's controls
  SkillBtnState ContextUse{};    // what the hero's context button does now
  Weak<TextPool> BattlePanel;    // of the battle's window: texts are used again as long as there is one
  template <class T>
  T* Dequeue() {
    return BattlePanel ? BattlePanel->Dequeue<T>() : nullptr;
  }
  template <class T>
  void Enqueue(T& text) {  // it is done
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

  // --- the camera
  void SetCamFollowTarget(BaseEntityView* view);
  void CamDirectFocusTarget();
  void SetSpeedFac(float factor);
  void BeginZoom(float zoomVal, float zoomDuration, float timeScale, std::function<void()> onZoomFinishAct);
  void FinishZoom(float timeScale);
  void PlayCameraShake(CameraShakeType type);

  void CreateBattlePanel();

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
  static Ref<Sprite> GetGrayIsWhite(std::string_view name);
  static Ref<Sprite> GetCurrencyIcon(int coinType);
  static Ref<Sprite> GetTaskStateBg(int state);
  static void SetQualityFrame(Image* image, int qualityLevel);
  static void SetQualityBg(Image* image, int qualityLevel);
  static std::string ItemNameFormat(std::string_view name, int quality);  // in the quality's color

  bool Test_DisAble_Eff = false;  // no effects at all

  // --- nothing here calls these
  static Ref<Sprite> GetBoxIcon(std::string_view name);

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
  void OnUpdate(float);
  void ReleaseText();
  template <class T>
  T* MakeText(const std::string& path);

  Weak<Node> mEntRoot, mObjPoolParent, mEffectPoolParent, mMapEffRoot, mMapRoot, mFoodRoot, mUIRoot, mMonsterRoot,
      mBulletRoot, mNeutralTrapRoot, mMechanismRoot, _UIRoot_Common;
  std::map<int, Shown> ViewDic, mEffViewDic;
  std::set<int> effectsToCome;  // whose templates load
  std::vector<Weak<CRoomObjGoodView10100>> FloorTiles;
  int mHostID = -1;  // of the own hero
  Weak<CamFollowTarget> CamFollow;
  Weak<CamZoomTarget> CamZoom;
  std::deque<std::function<bool()>> mFuncList;  // texts to come. They answer whether there was something to show
  double mLastTipTime = 0;                      // s
  int scene = 0;                                // what was asked for in an earlier one comes too late
  Ref<MapEffectCache> _EffectCache;
  Ref<MapObjCache> _ObjCache;
  Ref<ShownEntities> entities;
  int entitiesFrame = -1;
};
