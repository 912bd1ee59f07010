/*
 * Fills the bar, its texts and its mark from the table row of the level after the given one.
 */
#include "ui/widgets/favour_bar.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/town.h"
#include "platform/text.h"

void FavourBar::Show(int npc, int level, int favour) {
  TxtLv->text = std::to_string(level);
  const auto next = CDTMgr::Instance().DT_NPCLevel.GetItemByNpcIDAndLv(npc, level + 1);
  float share = 1;  // of the bar that is filled. At the top level, it is full
  // 30 of 120 gives 0.25. A need of 0 gives an empty bar and avoids the division.
  if (next) share = next->iFavor > 0 ? std::clamp(float(favour) / float(next->iFavor), 0.0f, 1.0f) : 0;
  TxtProg->text = next ? Format("{0}/{1}", favour, next->iFavor) : "满级";  // "top level"
  ImgProg->GetNode().local.scale = {share, 1, 1};
  TransDest->SetActive(bool(next));
  const float width = TransProgBg->GetNode().Require<Rectangle>().Size().x;
  // Counts from the bar's middle: with a width of 200, a share of 0.25 puts the mark 50 to the
  // left.
  TransDest->local.position.x = TransProgBg->GetNode().local.position.x + width * (share - 0.5f);
}
