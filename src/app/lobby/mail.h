// The mails of an account.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/mail.h"

struct Mails {             // of one account
  Records<TMailData> all;  // the newest is the last
  int lastId = 0;
};

// Also gives the mail its id and the present time.
void SendMail(LobbyAccount& account, const Ref<TMailData>& mail);
