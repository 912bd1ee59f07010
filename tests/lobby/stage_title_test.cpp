#include <gmock/gmock.h>

#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using testing::Not;

struct StageTitle : LobbyTest {};

TEST_F(StageTitle, NamesTheMapForASecondOnceItCanBeSeen) {
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("古道")));
  while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
  EXPECT_THAT(hand.ReadScreen(), Contains("古道"));
  RunSeconds(1.1);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("古道")));
}
