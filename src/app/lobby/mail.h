// The mails that the lobby server keeps for an account.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/mail.h"

struct Mails {
  Records<TMailData> all;  // the last one came last
  int lastId = 0;
};

// Gives it an id and the time of now.
void SendMail(LobbyAccount& account, const Ref<TMailData>& mail);
