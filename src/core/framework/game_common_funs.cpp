/*
 * Searches, changes and empties trees of nodes, and checks a person's name over the web. The node
 * helpers keep no state; the first two call themselves for the levels below. SendToWebCheck()
 * signs the given time with HMACSHA1Text(), builds the query with UrlEncode(), and turns the reply
 * into true, false or a Failure. The address and both secrets have to be set before it is called.
 */
#include "core/framework/game_common_funs.h"

#include <cctype>

#include "platform/failure.h"
#include "platform/formats/digest.h"
#include "platform/formats/json.h"
#include "platform/net/http.h"
#include "platform/text.h"

// Searches one branch to its end before the next, so with children A and B, a match at A/x/name is
// returned before one at B/name.
Node* GameUtility::FindDeepChild(const Node& target, std::string_view childName) {
  Node* found = target.FindChild(childName);
  for (std::size_t i = 0; !found && i < target.Children().size(); ++i) {
    found = FindDeepChild(*target.Children()[i], childName);
  }
  return found;
}

void GameUtility::ChangeChildLayer(Node& node, int layer) {
  node.layer = layer;
  for (const auto& child : node.Children()) ChangeChildLayer(*child, layer);
}

// Takes the first child again and again, because Destroy() changes the list. This relies on a
// destroyed node leaving Children() at once; otherwise the loop wouldn't end.
void GameCommonFuns::DestroyChildren(Node* node) {
  while (node && !node->Children().empty()) node->Children().front()->Destroy();
}

void GameCommonFuns::SetParentNormal(Node& child, Node& parent) {
  child.SetParent(&parent);
  child.local = {};
}

void GameCommonFuns::SetAnchor(Node& node, Vector2 anchor, Vector2 pivot) {
  Rectangle* const rectangle = node.Get<Rectangle>();
  if (!rectangle) return;
  rectangle->anchorMin = rectangle->anchorMax = anchor;
  rectangle->pivot = pivot;
}

std::string GameCommonFuns::HMACSHA1Text(std::string_view EncryptText, std::string_view EncryptKey) {
  return ToBase64(HmacSha1(EncryptText, EncryptKey));
}

// Encodes a value for a URL, so that a name with "&" can't add parameters to the query.
static std::string UrlEncode(std::string_view value) {
  std::string text;
  for (const char sign : value) {
    // The cast matters: std::isalnum() is undefined for negative values, which the bytes of
    // non-ASCII text can have as char.
    const bool isAllowed =
        std::string_view("-_.~").find(sign) != std::string_view::npos || std::isalnum(static_cast<unsigned char>(sign));
    text += isAllowed ? std::string(1, sign) : "%" + ToHex({&sign, 1}, true);  // such as "%2F"
  }
  return text;
}

bool GameCommonFuns::SendToWebCheck(std::string_view sName, std::string_view id, DateTime utcNow) {
  constexpr int timeoutSeconds = 10;
  // The signature and the X-Date header share this one string, since the service can only confirm
  // a signature over the date that it receives.
  const std::string date = utcNow.ToString("r");
  const std::string signature = HMACSHA1Text("x-date: " + date + "\nx-source: market", secretKey);
  const std::vector<std::string> headers = {
      "X-Source: market", "X-Date: " + date,
      "Authorization: hmac id=\"" + secretId +
          "\", algorithm=\"hmac-sha1\", headers=\"x-date x-source\", signature=\"" + signature + "\""};
  const HttpReply reply =
      HttpGet(identityCheckUrl + "/release/VerifyIdcard?cardNo=" + UrlEncode(id) + "&realName=" + UrlEncode(sName),
              headers, timeoutSeconds);
  if (reply.status == 0) throw Failure(reply.error);  // no reply came
  const Json body = Json::Parse(reply.body);
  constexpr int64_t checked = 0, noCode = -1;
  const int64_t code = body["error_code"].Long(noCode);
  constexpr int tooManyRequests = 429, serverError = 500;  // HTTP; from 500 on, the service has failed
  const bool isBusy = reply.status == tooManyRequests || reply.status >= serverError;
  // A code other than 0 counts as an answer unless the service is busy: HTTP 200 with code 5
  // returns false, but HTTP 429 with code 5 throws. Code 0 counts with any HTTP status.
  const bool tellsNothing = code == noCode || (code != checked && isBusy);  // about the name
  if (tellsNothing) throw Failure(Format("HTTP {0}", reply.status));
  return code == checked && body["result"]["isok"].Bool();
}
