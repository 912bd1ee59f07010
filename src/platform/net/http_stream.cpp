#include "platform/net/http_stream.h"

#include <curl/curl.h>

#include <algorithm>
#include <cstring>

#include "platform/failure.h"
#include "platform/net/http.h"
#include "platform/text.h"

using Clock = std::chrono::steady_clock;

struct HttpStream::Transfer {
  explicit Transfer(const std::atomic<bool>& stopped) : stopped(stopped) {
    static const CURLcode initialized = curl_global_init(CURL_GLOBAL_DEFAULT);
    if (initialized == CURLE_OK) curl = curl_easy_init(), multi = curl_multi_init();
    if (!curl || !multi) throw Failure("no HTTP client");
  }
  ~Transfer() {
    curl_multi_remove_handle(multi, curl);
    curl_easy_cleanup(curl);
    curl_multi_cleanup(multi);
  }
  Transfer(const Transfer&) = delete;

  static std::size_t OnBody(char* bytes, std::size_t, std::size_t size, void* self) {
    static_cast<Transfer*>(self)->body.append(bytes, size);
    return size;
  }
  // Only the empty line behind the headers counts as data. So a server that sends headers for ever runs into the
  // timeout, as if it were silent.
  static std::size_t OnHeaderLine(char*, std::size_t, std::size_t size, void* self) {
    constexpr std::size_t emptyLine = 2;  // "\r\n"
    if (size == emptyLine) static_cast<Transfer*>(self)->lastData = Clock::now();
    return size;
  }

  bool Fail(const char* reason) {
    error = reason;
    isOver = true;
    return false;
  }

  // Waits for the next bytes, which replace the old ones in `body`. False: there are no more, or `error` is set.
  bool ReceiveMore() {
    body.clear();
    bytesRead = 0;
    while (!isOver) {
      if (stopped) return Fail("stopped");
      int ignored = 0;
      curl_multi_perform(multi, &ignored);
      while (const CURLMsg* const message = curl_multi_info_read(multi, &ignored)) {
        if (message->msg != CURLMSG_DONE) continue;
        isOver = true;
        if (message->data.result != CURLE_OK) error = curl_easy_strerror(message->data.result);
      }
      if (!body.empty()) {
        lastData = Clock::now();
        return true;
      }
      if (isOver) break;
      curl_off_t connectTime = 0;
      curl_easy_getinfo(curl, CURLINFO_PRETRANSFER_TIME_T, &connectTime);
      const bool isConnecting = connectTime == 0;
      if (isConnecting) lastData = Clock::now();  // connectTimeout counts for that
      if (Clock::now() - lastData > dataTimeout) return Fail("the server says nothing");
      constexpr int maxWaitMs = 20;  // then `stopped` is tested again
      curl_multi_poll(multi, nullptr, 0, maxWaitMs, nullptr);
    }
    return false;
  }

  std::string Header(const char* name) const {  // empty: there is no header of that name
    constexpr int firstOfThatName = 0, lastReply = -1;
    curl_header* header = nullptr;
    const CURLHcode result = curl_easy_header(curl, name, firstOfThatName, CURLH_HEADER, lastReply, &header);
    return result == CURLHE_OK ? header->value : "";
  }

  const std::atomic<bool>& stopped;
  CURL* curl = nullptr;
  CURLM* multi = nullptr;
  std::string body;           // the bytes that came last
  std::size_t bytesRead = 0;  // how many bytes of `body` HttpStream::Read() has returned
  std::string error;          // empty: no error
  bool isOver = false;        // nothing more will come
  Clock::time_point lastData = Clock::now();
};

// Some servers send addresses with blanks. curl refuses them.
static std::string EncodeBlanks(std::string_view address) {
  std::string url(Trim(address));
  for (std::size_t blank; (blank = url.find(' ')) != url.npos;) url.replace(blank, 1, "%20");
  return url;
}

// Returns the complete URL to which a redirect leads. The location that the server sends may be only a path. Empty:
// there is no location, or it is malformed.
static std::string ResolveRedirect(const std::string& url, const std::string& location) {
  if (location.empty()) return "";
  const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> address(curl_url(), curl_url_cleanup);
  char* completeUrl = nullptr;
  const bool isValid = curl_url_set(address.get(), CURLUPART_URL, EncodeBlanks(url).c_str(), 0) == CURLUE_OK &&
                       curl_url_set(address.get(), CURLUPART_URL, EncodeBlanks(location).c_str(), 0) == CURLUE_OK &&
                       curl_url_get(address.get(), CURLUPART_URL, &completeUrl, 0) == CURLUE_OK;
  if (!isValid) return "";
  const std::string result = completeUrl;
  curl_free(completeUrl);
  return result;
}

HttpStream::HttpStream(const std::string& url, int64_t firstByte, int64_t lastByte, const std::atomic<bool>& stopped)
    : transfer(new Transfer(stopped)) {
  CURL* const curl = transfer->curl;
  const std::string range =  // such as "0-99" or "100-"
      std::to_string(firstByte) + "-" + (lastByte < firstByte ? "" : std::to_string(lastByte));
  curl_easy_setopt(curl, CURLOPT_URL, EncodeBlanks(url).c_str());
  curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
  if (!rootCertificates.empty()) curl_easy_setopt(curl, CURLOPT_CAINFO, rootCertificates.c_str());
  if (firstByte >= 0) curl_easy_setopt(curl, CURLOPT_RANGE, range.c_str());
  curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);    // signals would reach other threads
  curl_easy_setopt(curl, CURLOPT_QUICK_EXIT, 1L);  // the destructor doesn't wait for the look-up of a host name
  curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT_MS, long(connectTimeout.count()));
  curl_easy_setopt(curl, CURLOPT_BUFFERSIZE, 256 * 1024L);
  curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, Transfer::OnBody);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, transfer.get());
  curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, Transfer::OnHeaderLine);
  curl_easy_setopt(curl, CURLOPT_HEADERDATA, transfer.get());
  curl_multi_add_handle(transfer->multi, curl);

  const bool hasBody = transfer->ReceiveMore();
  if (!hasBody && !transfer->error.empty()) return;  // without an error, it is a reply with an empty body
  long code = 0;
  curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &code);
  status = int(code);
  contentType = transfer->Header("Content-Type");
  contentRange = transfer->Header("Content-Range");
  location = ResolveRedirect(url, transfer->Header("Location"));
  curl_off_t length = -1;
  curl_easy_getinfo(curl, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
  contentLength = length;
}
HttpStream::~HttpStream() = default;

std::size_t HttpStream::Read(char* bytes, std::size_t size) {
  std::size_t copied = 0;
  while (copied < size && (transfer->bytesRead < transfer->body.size() || transfer->ReceiveMore())) {
    const std::size_t count = std::min(size - copied, transfer->body.size() - transfer->bytesRead);
    std::memcpy(bytes + copied, transfer->body.data() + transfer->bytesRead, count);
    transfer->bytesRead += count;
    copied += count;
  }
  return copied;
}

const std::string& HttpStream::Error() const { return transfer->error; }
