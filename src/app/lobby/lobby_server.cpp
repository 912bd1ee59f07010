#include "app/lobby/lobby_server.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "app/lobby/weapon_rack.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "net/qv_network.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "proto/account.h"
#include "proto/tars_visitors.h"
#include "proto/zone.h"

using enum E_MSG_ID;

// --- accounts

LobbyAccount::LobbyAccount(int64_t uin)
    : uin(uin), balances{{int(CoinType::LumoCoin), 0}, {int(CoinType::LumoBeans), 0}, {int(CoinType::AdTicket), 0}} {}

int LobbyAccount::OwnedCount(int item, EN_NotifyType place) const {
  if (const auto balance = balances.find(item); balance != balances.end()) return balance->second;
  if (place == NotifyType_Store) {
    const auto stored = store.find(item);
    return stored == store.end() ? 0 : stored->second;
  }
  int count = 0;
  for (const auto& [index, slot] : bag) count += slot->iItemID == item ? slot->iItemCount : 0;
  return count;
}

int LobbyAccount::FreeStoreSpace() const {
  const auto row = CDTMgr::Instance().DT_Warehouse.GetItemByID(storeLevel);
  int freeSpace = row ? row->iCapacity : 0;
  for (const auto& [item, count] : store) freeSpace -= count;
  return freeSpace;
}

int LobbyAccount::FreeBagSlots() const {
  constexpr int firstBox = BackPack_Module::shortcutCount;
  const int boxes = BackPack_Module::Capacity().value_or(0) - firstBox;
  return boxes - int(std::ranges::count_if(bag, [](const auto& place) { return place.first >= firstBox; }));
}

namespace {

// Changes what an account owns, and collects these changes for a notification (E_MSG_ID_CHANGE_NOTIFY). A count below 0
// takes items away.
class Changes {
 public:
  explicit Changes(LobbyAccount& account) : account(account) {}
  void Notify(LobbyServer& server) const {
    if (notification->astChangeTypeList.IsPresent()) server.Push(account.uin, E_MSG_ID_CHANGE_NOTIFY, *notification);
  }

  // The client gives the weapon to the hero, and reports all that he carries. The server already adds it to its own
  // list: if the notification is lost, the hero gets the weapon with that list. An empty list stays empty: he is in a
  // run, where the weapon stays, or his first weapon isn't reported yet, and the new one alone would replace it.
  void AddWeapon(int id) {
    constexpr int count = 1, newCount = 1;
    auto& weapons = account.GetData<TownWeapons>();
    if (!weapons.carried.empty()) weapons.Take(id);
    AddChange(NotifyType_EquipmentAdd, id, count, newCount);
  }
  void ChangeBalance(int id, int count) { AddChange(NotifyType_Profile, id, count, account.balances[id] += count); }
  void ChangeStore(int id, int count) {
    const int newCount = account.store[id] += count;
    if (newCount == 0) account.store.erase(id);
    AddChange(NotifyType_Store, id, count, newCount);
  }
  // Fills up stacks of the same item first, and then new boxes. Tools don't stack.
  void ChangeBag(int id, int count) {
    constexpr int maxStack = BackPack_Module::maxStack, firstBox = BackPack_Module::shortcutCount;
    const bool isTool = BackPack_Module::IsTool(id);
    for (auto place = account.bag.begin(); count != 0 && place != account.bag.end();) {
      const Ref slot = place->second;
      const bool canChange = slot->iItemID == id && (count < 0 || !isTool);
      const int change = canChange ? std::clamp(count, -slot->iItemCount, maxStack - slot->iItemCount) : 0;
      if (change != 0) ChangeSlot(*slot, change);
      count -= change;
      place = slot->iItemCount == 0 ? account.bag.erase(place) : std::next(place);
    }
    for (int index = firstBox; count > 0; ++index) {
      if (account.bag.contains(index)) continue;
      const auto slot = account.bag[index] = Make<TBagSlot>();
      slot->iItemID = id;
      slot->usIndex = index;
      slot->shWear = 100;  // of a new tool
      if (isTool) slot->lUniqID = ++account.lastToolId;
      const int change = isTool ? 1 : std::min(count, maxStack);
      ChangeSlot(*slot, change);
      count -= change;
    }
  }

 private:
  void ChangeSlot(TBagSlot& slot, int count) {
    slot.iItemCount += count;
    const auto item = AddChange(NotifyType_Item, slot.iItemID, count, slot.iItemCount);
    item->usIndex = slot.usIndex;
    item->shWear = slot.shWear;
    item->lUniqID = slot.lUniqID;
  }
  // The notification has a list for each type of change.
  Ref<TChangeItem> AddChange(EN_NotifyType type, int id, int count, int newCount) {
    auto& lists = notification->astChangeTypeList;
    auto list = std::ranges::find(lists, type, [](const auto& one) { return one->usType; });
    if (list == lists.end()) {
      list = lists.insert(lists.end(), Make<TChangeTypeInfo>());
      (*list)->usType = type;
    }
    const auto item = Make<TChangeItem>();
    item->iID = id;
    item->iChangeCnt = count;
    item->iCurCnt = newCount;
    (*list)->astChangeItemlist.push_back(item);
    return item;
  }
  LobbyAccount& account;
  const Ref<TMsgChangeNotify> notification = Make<TMsgChangeNotify>();
};

}  // namespace

// The error code for an account that has too little of this item.
static int MissingItemError(const LobbyAccount& account, int item) {
  if (item == int(CoinType::LumoCoin)) return E_SVR_RET_DIAMOND_NOT_ENOUGH;
  if (item == int(CoinType::LumoBeans)) return E_SVR_RET_LUMO_BEAN_NOT_ENOUGH;
  return account.HasBalance(item) ? E_SVR_RET_BASIC_DEC_OVER_HOLD_CNT : E_SVR_RET_BAG_ITEM_NOT_ENOUGH;
}

bool LobbyServer::ChangeItems(LobbyAccount& account, const std::vector<Item>& items, EN_NotifyType place) {
  return Pay(account, items, place) == 0;
}

int LobbyServer::Pay(LobbyAccount& account, const std::vector<Item>& price, EN_NotifyType place) {
  std::map<int, int> costs;  // by item; below 0: the account gets it
  for (const Item& item : price) costs[item.id] -= item.count;
  for (const auto& [id, cost] : costs) {
    if (account.OwnedCount(id, place) < cost) return MissingItemError(account, id);
  }
  Changes changes(account);
  for (const auto& [id, count] : price) {
    if (account.HasBalance(id))
      changes.ChangeBalance(id, count);
    else if (place == NotifyType_Store)
      changes.ChangeStore(id, count);
    else
      changes.ChangeBag(id, count);
  }
  changes.Notify(*this);
  return 0;
}

// The number of new boxes that these items need in the bag, after the present stacks are full.
static int NewBoxCount(const LobbyAccount& account, int item, int count) {
  if (BackPack_Module::IsTool(item)) return count;
  constexpr int maxStack = BackPack_Module::maxStack;
  for (const auto& [index, slot] : account.bag) count -= slot->iItemID == item ? maxStack - slot->iItemCount : 0;
  return (std::max(count, 0) + maxStack - 1) / maxStack;
}

enum class ItemKind { Balance, Weapon, Ware, BagItem };  // a ware lies in the warehouse

static ItemKind KindOf(const LobbyAccount& account, int item) {
  if (account.HasBalance(item)) return ItemKind::Balance;
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item);
  if (row && row->iItemType == E_SERVER_ITEM_TYPE_EQUIPMENT) return ItemKind::Weapon;
  return BackPack_Module::IsWarehouseItem(item) ? ItemKind::Ware : ItemKind::BagItem;
}

int LobbyServer::Give(LobbyAccount& account, const std::vector<Item>& items, bool hasWatchedAd) {
  std::map<int, int> sums;
  for (const Item& item : items) sums[item.id] += item.count;

  // Does the account have the price, and room for the rest?
  int storeSpace = 0, bagSlots = 0;  // needed
  for (const auto& [id, count] : sums) {
    const ItemKind kind = KindOf(account, id);
    const EN_NotifyType place = kind == ItemKind::Ware ? NotifyType_Store : NotifyType_Item;
    if (account.OwnedCount(id, place) + count < 0) return MissingItemError(account, id);
    if (kind == ItemKind::Ware) storeSpace += count;
    if (kind == ItemKind::BagItem) bagSlots += NewBoxCount(account, id, count);
  }
  // What an ad pays for also comes without room. Otherwise, the player would have watched the ad for nothing.
  if (!hasWatchedAd && storeSpace > std::max(account.FreeStoreSpace(), 0)) return E_SVR_RET_GOODS_LIMIT_MAX;
  if (!hasWatchedAd && bagSlots > std::max(account.FreeBagSlots(), 0)) return E_SVR_RET_BAG_ITEM_FULL;

  Changes changes(account);
  for (const auto& [id, count] : items) {
    if (count == 0) continue;
    switch (KindOf(account, id)) {
      case ItemKind::Balance: changes.ChangeBalance(id, count); break;
      case ItemKind::Weapon: changes.AddWeapon(id); break;
      case ItemKind::Ware: changes.ChangeStore(id, count); break;
      case ItemKind::BagItem: changes.ChangeBag(id, count); break;
    }
  }
  changes.Notify(*this);
  return 0;
}

std::vector<LobbyServer::Item> LobbyServer::ParsePrice(std::string_view cell) {
  std::vector<Item> price;
  for (const CellItem& item : CellItems(cell)) price.push_back({item.id, -item.count});
  return price;
}

static constexpr int secondsADay = 86'400;
int64_t LobbyServer::Today() { return DateTime::Now().ticks / DateTime::ticksPerSecond / secondsADay; }
int LobbyServer::SecondsToTomorrow() {
  return int(secondsADay - DateTime::Now().ticks / DateTime::ticksPerSecond % secondsADay);
}

LobbyAccount& LobbyServer::Account(int64_t uin) {
  Ref<LobbyAccount>& account = accounts[uin];
  if (!account) account = Make<LobbyAccount>(uin);
  return *account;
}

void LobbyServer::Push(int64_t uin, E_MSG_ID id, const TarsStruct& notification) {
  if (LobbyClient* const client = Account(uin).client.Get()) client->Push(id, notification);
}

void LobbyServer::PushToAll(E_MSG_ID id, const TarsStruct& notification) {
  for (const auto& [uin, account] : accounts) Push(uin, id, notification);
}

// --- one client

LobbyClient::LobbyClient(LobbyServer& server, int socket)
    : server(server), socket(socket), number(server.connectionCount) {
  sockaddr_in peer{};
  socklen_t size = sizeof peer;
  getpeername(socket, reinterpret_cast<sockaddr*>(&peer), &size);
  port = ntohs(peer.sin_port);
}
LobbyClient::~LobbyClient() { close(socket); }

LobbyAccount& LobbyClient::Account() {
  if (!account && uin == 0) throw Failure("nobody has logged in");
  if (!account) EnterAccount(Ref(&server.Account(uin)));
  return *account;
}

void LobbyClient::LeaveAccount() {
  const Ref oldAccount = std::exchange(account, nullptr);
  if (!oldAccount || oldAccount->client.Get() != this) return;  // another client plays on the account already
  oldAccount->client = {};
  for (const auto& call : server.leaveCallbacks) call(*oldAccount);
}

void LobbyClient::EnterAccount(const Ref<LobbyAccount>& newAccount) {
  if (account != newAccount) LeaveAccount();
  account = newAccount;
  account->client = this;
  for (const auto& call : server.enterCallbacks) call(*account);
}

void LobbyClient::SendReply(E_MSG_ID id, const TarsStruct& reply) {
  const bool isDamaged = server.damaged.erase(id) > 0;
  const std::string unreadableBody = "\x0D\x01";  // a damaged list
  Write(isDamaged ? LobbyServer::EncodeMessage(id, unreadableBody) : EncodeMessage(id, reply, E_MSG_TYPE_RESPONSE));
}

// Whether a correct client would have known that the server refuses the request. It can't know what other players have
// done meanwhile, which names are taken, or that the price is too high.
static bool IsClientError(int code) {
  constexpr int codes[] = {E_SVR_RET_FAILED,
                           E_SVR_RET_ERR_INVALIDPARAM,
                           E_SVR_RET_BAG_POS_ERROR,
                           E_SVR_RET_BAG_POS_NOT_FOUND,
                           E_SVR_RET_FARM_SOIL_LOCK,
                           E_SVR_RET_FARM_SOIL_USEING,
                           E_SVR_RET_MAIL_DUPLICATE_ACCESSORY,
                           E_SVR_RET_MAIL_NOT_EXIST,
                           E_SVR_RET_MAX_ROLE_LVL_LIMIT,
                           E_SVR_RET_ROLE_CONF_NOT_FOUND,
                           E_SVR_RET_ROLE_EXIST,
                           E_SVR_RET_ROLE_NOT_FOUND,
                           E_SVR_RET_SALE_CONF_NOT_FOUND,
                           E_SVR_RET_SALE_INVALID,
                           E_SVR_RET_STRENGTHEN_CFG_ERR,
                           E_SVR_RET_UNKNOW_NPC,
                           E_SVR_RET_WEAPON_PLAT_IS_FULL};
  return std::ranges::find(codes, code) != std::end(codes);
}

void LobbyClient::Refuse(E_MSG_ID id, int code) {
  if (IsClientError(code)) server.clientErrors.push_back(Format("{0} refused: {1}", NameOf(id), code));
  SendErrorCode(id, code);
}

void LobbyClient::SendErrorCode(E_MSG_ID id, int code) {
  const auto reply = Make<TMsgRspVerificationCode>();  // all replies have the error code in the same field
  reply->iRet = code;
  SendReply(id, *reply);
}

void LobbyClient::Push(E_MSG_ID id, const TarsStruct& notification) {
  const std::string message = EncodeMessage(id, notification, E_MSG_TYPE_NOTIFY);
  if (isHandlingRequest && server.quirks.notifiesAfterReply && id == E_MSG_ID_CHANGE_NOTIFY)
    queuedNotifications += message;
  else
    Write(message);
}

std::string LobbyClient::EncodeMessage(E_MSG_ID id, const TarsStruct& record, E_MSG_TYPE type) const {
  std::string body;
  {
    TarsWriter writer(body, server.quirks.sendsEmptyLists);
    record.Visit(writer);
  }  // the end of the writer completes the body
  return LobbyServer::EncodeMessage(id, body, type);
}

void LobbyClient::PushChange(EN_NotifyType kind, const Ref<TChangeItem>& item) {
  const auto type = Make<TChangeTypeInfo>();
  type->usType = kind;
  type->astChangeItemlist = {item};
  TMsgChangeNotify notification;
  notification.astChangeTypeList = {type};
  Push(E_MSG_ID_CHANGE_NOTIFY, notification);
}

void LobbyClient::Write(std::string_view bytes) {
  if (isClosing || server.dropsReplies) return;
  bytesSent += int64_t(bytes.size());
  sendBuffer += bytes;
  Flush();
}

void LobbyClient::Flush() {
  if (sendBuffer.empty()) return;
  const ssize_t size = send(socket, sendBuffer.data(), sendBuffer.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
  if (size > 0) sendBuffer.erase(0, std::size_t(size));
  const bool isBroken = size < 0 && errno != EAGAIN && errno != EINTR;
  if (isBroken) {
    isClosing = true;
    sendBuffer.clear();
  }
}

void LobbyClient::Receive() {
  char bytes[65536];
  for (ssize_t size; (size = recv(socket, bytes, sizeof bytes, MSG_DONTWAIT)) >= 0 || errno == EINTR;) {
    if (size == 0) {
      isClosedByClient = true;
      return;
    }
    if (size < 0) continue;  // interrupted by a signal
    bytesReceived += size;
    if (!isClosing) receiveBuffer.append(bytes, std::size_t(size));
  }
  if (errno != EAGAIN) Close();  // the connection is broken
}

// A message is its whole length in 4 bytes, 6 fixed bytes, and the envelope with the request.
Ref<TCSPackage> LobbyClient::NextRequest() {
  constexpr std::size_t headSize = 10, maxLength = 1 << 20;  // bytes
  if (isClosing || receiveBuffer.size() < headSize) return nullptr;
  std::size_t length = 0;
  for (int i = 0; i < 4; ++i) length = length << 8 | uint8_t(receiveBuffer[std::size_t(i)]);
  const bool hasFixedBytes = receiveBuffer.compare(4, 6, "qv\1\0\0\0", 6) == 0;
  if (length < headSize || length > maxLength || !hasFixedBytes) throw Failure("no frame");
  if (receiveBuffer.size() < length) return nullptr;
  const auto package = Make<TCSPackage>();
  package->ReadFrom(std::string_view(receiveBuffer).substr(headSize, length - headSize));
  receiveBuffer.erase(0, length);
  return package;
}

void LobbyClient::Close() { isClosing = true; }

// --- receiving and answering

// Creates a socket on a port. If `port` is 0, the system chooses a free one, and `port` gets its number.
static int Bind(int& port) {
  const int newSocket = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  const int yes = 1;  // a second socket may bind the port, as long as the first one doesn't listen
  setsockopt(newSocket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof address;
  if (bind(newSocket, reinterpret_cast<sockaddr*>(&address), size) != 0) throw Failure("no port");
  getsockname(newSocket, reinterpret_cast<sockaddr*>(&address), &size);
  port = ntohs(address.sin_port);
  return newSocket;
}

// While the server is closed, no other program may get its port. For that, the socket has to be bound to the port by
// its number. So a first socket finds a free port.
LobbyServer::LobbyServer() {
  const int portFinder = Bind(port);
  listener = Bind(port);
  close(portFinder);
  Open();
}
// Doesn't answer delayed requests: the objects that a test's answers refer to may be gone already.
LobbyServer::~LobbyServer() { close(listener); }

void LobbyServer::Open() {
  if (listen(listener, 64) != 0) throw Failure("no port");
}

void LobbyServer::Close() {
  shutdown(listener, SHUT_RDWR);
  DisconnectAll();
}

void LobbyServer::DisconnectAll() {
  for (const auto& client : clients) client->Close();
  Poll();
}

void LobbyServer::Poll() {
  // --- new connections
  for (int socket; (socket = accept4(listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC)) >= 0;
       ++connectionCount) {
    const int yes = 1;  // otherwise a second reply waits up to 40 ms for the acknowledgement of the first
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    clients.push_back(Make<LobbyClient>(*this, socket));
    if (closesNewConnections) clients.back()->Close();
  }
  for (const auto& call : std::vector(pollCallbacks)) call();  // a copy, in case a call changes the list

  // --- requests
  for (const auto& client : std::vector(clients)) {  // a copy, in case a request closes connections
    try {
      client->Receive();
      HandleDueRequests(*client);
      while (const auto package = client->NextRequest()) ReceiveRequest(*client, package);
      if (client->isClosedByClient) client->Close();  // after its last requests were handled
    } catch (...) {
      ReportFailure("lobby server");
      client->Close();
    }
  }

  // --- closed connections
  std::vector<Ref<LobbyClient>> closedClients;
  std::erase_if(clients, [&](const Ref<LobbyClient>& client) {
    client->Flush();
    const bool isClosed = client->isClosing && client->sendBuffer.empty();
    if (isClosed) closedClients.push_back(client);
    return isClosed;
  });
  for (const auto& client : closedClients) {
    HandleDueRequests(*client);
    client->LeaveAccount();
  }
}

// Answers a request at once, or delays it (Quirks::maxReplySeconds). Heartbeats (E_MSG_ID_HELLO) have no delay.
void LobbyServer::ReceiveRequest(LobbyClient& client, const Ref<TCSPackage>& package) {
  if (ignoresRequests || client.number < deadConnections) return;
  const auto id = E_MSG_ID(package->iMsgID);
  const bool hasNoDelay = quirks.maxReplySeconds == 0 && client.delayedRequests.empty();
  if (hasNoDelay || id == E_MSG_ID_HELLO) return HandleRequest(client, package);
  const double delay = quirks.maxReplySeconds * std::uniform_real_distribution(0.5, 1.0)(delayRandom);
  int64_t& dueNs = client.lastDueNs[featureNumbers[id]];
  const int64_t earliestNs = quirks.reordersReplies ? 0 : dueNs;  // usually, a feature answers in order
  dueNs = std::max(earliestNs, Clock::Get().MonotonicNs() + int64_t(delay * 1e9));
  client.delayedRequests.emplace(dueNs, package);
}

// If the connection is closing, this answers all delayed requests at once: they still count, though no reply arrives.
void LobbyServer::HandleDueRequests(LobbyClient& client) {
  auto& requests = client.delayedRequests;
  while (!requests.empty() && (client.isClosing || requests.begin()->first <= Clock::Get().MonotonicNs()))
    HandleRequest(client, requests.extract(requests.begin()).mapped());
}

void LobbyServer::HandleRequest(LobbyClient& client, const Ref<TCSPackage>& package) {
  const auto id = E_MSG_ID(package->iMsgID);
  client.uin = package->uUin;
  CheckSender(client, *package);
  if (ignored.erase(id) > 0) return;
  if (const auto refusal = refusalCodes.extract(id)) return client.SendErrorCode(id, refusal.mapped());
  if (ComesTooOften(client, *package)) return client.SendErrorCode(id, E_SVR_RET_TOO_OFTEN);
  const auto handler = handlers.find(id);
  if (handler == handlers.end()) return unhandledRequests.push_back(package);
  client.isHandlingRequest = true;
  try {
    handler->second(client, {reinterpret_cast<const char*>(package->vecMsgBody.data()), package->vecMsgBody.size()});
  } catch (...) { ReportFailure((std::string("lobby server ") + NameOf(id)).c_str()); }
  client.isHandlingRequest = false;
  client.Write(std::exchange(client.queuedNotifications, {}));
}

bool LobbyServer::ComesTooOften(LobbyClient& client, const TCSPackage& package) const {
  if (quirks.minRepetitionSeconds == 0) return false;
  const std::string body(package.vecMsgBody.begin(), package.vecMsgBody.end());
  const int64_t now = Clock::Get().MonotonicNs();
  const int64_t last = std::exchange(client.requestTimes[{package.iMsgID, body}], now);
  return last != 0 && now - last < int64_t(quirks.minRepetitionSeconds * 1e9);
}

// Notes a request that doesn't name its sender correctly, or comes before the player has entered the game.
void LobbyServer::CheckSender(const LobbyClient& client, const TCSPackage& package) {
  constexpr E_MSG_ID beforeEntry[] = {E_MSG_ID_HELLO,         E_MSG_ID_RES_DOWNLOAD,     E_MSG_ID_QUERY_ZONE_LIST,
                                      E_MSG_ID_SYS_NOTICES,   E_MSG_ID_REGISTRY_BY_NAME, E_MSG_ID_REGISTRY_BY_TOURIST,
                                      E_MSG_ID_LOGIN_BY_NAME, E_MSG_ID_LOGIN_BY_PHONE,   E_MSG_ID_ENTER_GAME};
  const auto id = E_MSG_ID(package.iMsgID);
  if (std::ranges::find(beforeEntry, id) != std::end(beforeEntry)) return;
  const auto complain = [&](const char* sender) { clientErrors.push_back(Format("{0} from {1}", NameOf(id), sender)); };

  // Small tests play without a registration and a login. Their requests name the account, and no zone.
  const LobbyAccount& account = client.account ? *client.account : Account(package.uUin);
  const bool isRegistered = !account.openId.empty();
  const int zone = isRegistered ? account.zone : 0;
  if (!client.account && (account.uin == 0 || isRegistered)) return complain("before the game");
  if (package.uUin != account.uin || package.sOpenID != account.openId) return complain("somebody else");
  if (package.iZoneID != zone) return complain("another zone");
  if (package.eOpenPlatType != E_OPEN_PLAT_TYPE_TRAVIK) return complain("another platform");
}

void LobbyServer::CheckRequestType(E_MSG_ID id, const std::type_info& type) {
  const std::type_info* const request = ProtobufMsgID::ClientRecordType(id);
  if (!request || *request != type) throw Failure(std::string(NameOf(id)) + " does not ask by " + ClassName(type));
}

void LobbyServer::PollUntilIdle() {
  using std::chrono::steady_clock;
  const auto end = steady_clock::now() + std::chrono::seconds(5);  // on a broken connection, some bytes never arrive
  for (Poll(); !IsIdle() && steady_clock::now() < end; Poll()) std::this_thread::yield();
}

const LobbyClient* LobbyServer::FindClient(int clientPort) const {
  const auto client = std::ranges::find(clients, clientPort, [](const Ref<LobbyClient>& one) { return one->port; });
  return client == clients.end() ? nullptr : client->Get();
}

bool LobbyServer::IsIdle(int clientPort, int64_t sentByClient, int64_t receivedByClient) const {
  const LobbyClient* const client = FindClient(clientPort);
  return client && client->bytesReceived == sentByClient && client->bytesSent == receivedByClient;
}

bool LobbyServer::IsIdle() const {
  const QVNetwork* const network = QVNetwork::Instance();
  const Ref connection = network ? network->Connection() : nullptr;
  if (!connection || connection->Port != port) return true;
  const LobbyClient* const client = FindClient(connection->LocalPort());
  if (!client) return connection->IsIdle(-1, -1);  // not accepted yet, or closed
  return connection->IsIdle(client->bytesReceived, client->bytesSent);
}

// --- for tests of the connection itself

void LobbyServer::Write(std::string_view bytes) {
  if (clients.empty()) throw Failure("nobody there");
  clients.back()->Write(bytes);
}

std::string LobbyServer::EncodeMessage(E_MSG_ID id, const std::string& body, E_MSG_TYPE type) {
  const auto package = Make<TSCPackage>();
  package->iMsgID = int32_t(id);
  package->eMsgType = type;
  package->vecMsgBody.assign(body.begin(), body.end());
  return AddLengthPrefix(package->Encoded());
}

std::string LobbyServer::AddLengthPrefix(const std::string& envelope) {
  const std::size_t length = envelope.size() + 4;
  return std::string{char(length >> 24), char(length >> 16), char(length >> 8), char(length)} + envelope;
}

// --- the features

// Declares Register...() for each feature that has requests. RegisterFeatures() calls them all.
#define FEATURE(name) void Register##name(LobbyServer& server);
#define WINDOWS(name)
#define ANSWERS(name) FEATURE(name)
#include "lobby/features.inc"
#undef FEATURE

void RegisterFeatures(LobbyServer& server) {
#define FEATURE(name) ++server.featureCount, Register##name(server);
#include "lobby/features.inc"
#undef FEATURE
}
