#include "ui/widgets/favour_bar.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/town.h"
#include "platform/text.h"

void FavourBar::Show(int npc, int level, int favour) {
  TxtLv->text = std::to_string(level);
  const auto next = CDTMgr::Instance().DT_NPCLevel.GetItemByNpcIDAndLv(npc, level + 1);
  const bool hasNext = next && next->iFavor > 0;
  // An empty bar if the next level needs nothing, and a full one at the top level.
  const float share = hasNext ? std::clamp(float(favour) / float(next->iFavor), 0.0f, 1.0f) : next ? 0 : 1;
  TxtProg->text = next ? Format("{0}/{1}", favour, next->iFavor) : "满级";
  ImgProg->GetNode().local.scale = {share, 1, 1};
  TransDest->SetActive(bool(next));
  const float width = TransProgBg->GetNode().Require<Rectangle>().Size().x;
  TransDest->local.position.x = TransProgBg->GetNode().local.position.x + width * (share - 0.5f);
}
