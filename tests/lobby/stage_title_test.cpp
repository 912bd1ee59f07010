// The title of a map, which the player reads when the map begins.
#include <gmock/gmock.h>

#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using testing::Not;

struct StageTitle : LobbyTest {};

TEST_F(StageTitle, NamesTheMapForASecondOnceItCanBeSeen) {
  constexpr const char* firstMapsTitle = "古道";  // "old road"
  CGameBoot::Instance()->EnterToBattle();
  while (CGameBoot::Instance()->IsSwitching()) RunFrame();
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(firstMapsTitle)));
  while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
  EXPECT_THAT(hand.ReadScreen(), Contains(firstMapsTitle));
  RunSeconds(0.8);
  EXPECT_THAT(hand.ReadScreen(), Contains(firstMapsTitle));
  RunSeconds(0.3);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains(firstMapsTitle)));
}
