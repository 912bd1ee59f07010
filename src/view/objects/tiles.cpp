/*
 * Gives walls, obstacles, boxes and floor tiles their pictures. A number leads to a path, either
 * in the folder of the theme that MarlGameViewMgr holds at that moment or in one shared by the
 * themes. Blocks and boxes get the picture as the texture of their material, floor and liquid as a
 * sprite. A row of wall blocks is made by cloning the first one, so that one must have its texture
 * before.
 */
#include "view/objects/tiles.h"

#include "battle/objects/walls_and_doors.h"
#include "resources/resource_manager.h"
#include "shell/app/common_function.h"
#include "view/marl_game_view_mgr.h"

static std::string ThemedPath(int id) {
  return CommonFunction::GetMapSpritePathById(MarlGameViewMgr::Get().ThemeID, id);
}
static std::string CommonPath(const std::string& name) { return "Images/Map0101/Base/" + name; }

static void SetThemeTexture(MeshRenderer& box, int id) {
  box.OwnMaterial().properties["_MainTex"] = ResourceManager::Load<Texture>(ThemedPath(id));
}

// --- walls

void WallBlockView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(entity);
  constexpr int firstPicture = 10000;  // there are three, and the logic has chosen one of them
  const auto* const wall = dynamic_cast<const WallBlock*>(entity.Get());
  // Index 2 gives picture 10002. An entity that is no WallBlock gets the first picture.
  SetThemeTexture(*box, firstPicture + (wall ? wall->RandWallSpriteIndex : 0));
}

// The steps are in world space, so the view's own rotation doesn't turn the row. With length 4 and
// the first block at x = 2, a step of one along x puts clones at 3, 4 and 5. An entity that is no
// WallRow counts as length 1 and gets no clones.
void WallBlockView::AddBlocks(Vector3 stepToNextBlock) {
  const auto* const wall = dynamic_cast<const WallRow*>(BaseEntSelf.Get());
  const int length = wall ? wall->Length() : 1;
  Transform world = box->GetNode().WorldTransform();
  for (int i = 1; i < length; ++i) {
    world.position = world.position + stepToNextBlock;
    box->GetNode().Clone(child.Get()).SetWorldTransform(world);  // shares the material of the first block
  }
}

void WallAlongZView::BindView(Ref<BaseEntity> entity) {
  WallBlockView::BindView(std::move(entity));
  // This relies on the base class, which has set the entity and the texture by now.
  AddBlocks({0, 0, 1});
}

void WallAlongXView::BindView(Ref<BaseEntity> entity) {
  WallBlockView::BindView(std::move(entity));
  AddBlocks({1, 0, 0});
}

// --- obstacles and boxes

void RockObstacleView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(entity);
  SetThemeTexture(*box, entity->IDType);
}

void BreakableBoxView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));
  SetPicture();
}

// Runs during BindView(), and a subclass can replace it. Here 10325 gets the picture of 10300,
// while 10330 keeps its own.
void BreakableBoxView::SetPicture() {
  constexpr int plainBox = 10300;
  const int id = BaseEntSelf->IDType;
  const bool looksPlain = id >= 10320 && id <= 10329;
  SetThemeTexture(*box, looksPlain ? plainBox : id);
}

// --- the floor

static bool IsSameInAllThemes(int tile) { return tile >= 10102 && tile <= 10109 && tile != 10105 && tile != 10106; }

void FloorTileView::SetID(int id) {
  constexpr int betweenCells = 10101;  // a tile that lies half a cell aside
  // 10103 gives "Images/Map0101/Base/10103", while 10105 is looked up in the theme.
  const std::string path = IsSameInAllThemes(id) ? CommonPath(std::to_string(id)) : ThemedPath(id);
  const auto sprite = ResourceManager::Load<Sprite>(path);
  if (!sprite) return Diagnostic::Error("SetID error path:{0},id:{1}", path, id);
  good->sprite = sprite;
  Vector3& position = good->GetNode().local.position;
  // The shift is added to the present position, so each call with this id moves the picture by
  // another half cell.
  if (id == betweenCells) position = position + Vector3{0.5f, 0, 0.5f};
}

void LiquidCellView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(entity);
  const int shape = dynamic_cast<const LiquidCell&>(*entity).spriteID;
  // If the sprite is missing, the template's picture stays and nothing is reported.
  if (const auto sprite = ResourceManager::Load<Sprite>(CommonPath("liquid_" + std::to_string(shape)))) {
    good->sprite = sprite;
  }
}
